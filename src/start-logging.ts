import { appLogger } from './core/logging/app-logger';
import { LogFileSink } from './core/logging/log-file-sink';
import { Logger } from './core/logging/logger';
import type { Platform } from './platform/platform';

/** What nobody catches is at least in the log. */
export function logUncaughtErrors(): void {
  const log = new Logger('PlatformError');
  window.addEventListener('error', ({ error, message }) => log.error('Uncaught platform error', error ?? message));
  const asyncLog = new Logger('Zone');
  window.addEventListener('unhandledrejection', ({ reason }) => asyncLog.error('Uncaught async error', reason));
}

export async function startLogFile(platform: Platform): Promise<void> {
  try {
    await appLogger.attachFileSink(await LogFileSink.inAppDocuments(platform));
  } catch (error) {
    new Logger('Startup').warning(`Failed to enable file logging: ${error}`);
  }
}
