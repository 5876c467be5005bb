import { Component, type ErrorInfo, type ReactNode } from 'react';
import { Logger } from '../../../core/logging/logger';

const log = new Logger('ErrorBoundary');

export interface ErrorBoundaryProps {
  readonly children: ReactNode;
  /** Drawn instead of the children when they fail. `retry` draws them anew. */
  readonly fallback: (retry: () => void) => ReactNode;
}

/** Keeps a fault of some views from taking the whole window with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    log.error(`A view failed:${componentStack}`, error);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return this.props.fallback(() => this.setState({ hasFailed: false }));
  }
}
