import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
import { useLocation, useNavigate, useNavigationType } from 'react-router';
import { isOnClosedOverlay, notePage } from './overlays';
import { type PageEntry, pagesAfter, type Step } from './page-stack';

interface PageState {
  readonly step?: Step;
  readonly extra?: unknown;
}

export interface Navigation {
  /** Puts a page above the present one. `extra` is found in `usePageExtra`. */
  open(path: string, extra?: unknown): void;
  /** Leaves all pages behind. */
  begin(path: string): void;
  back(): void;
}

export function useNavigation(): Navigation {
  const navigate = useNavigate();
  return useMemo(() => {
    const step = (path: string, state: PageState) => {
      // A second press on the way.
      if (path === window.location.pathname) return;
      void navigate(path, { state, replace: isOnClosedOverlay() });
      notePage();
    };
    return {
      open: (path, extra) => step(path, { step: 'open', extra }),
      begin: (path) => step(path, { step: 'begin' }),
      back: () => void navigate(-1),
    };
  }, [navigate]);
}

/** The pages on top of each other, the visible one last. */
export function usePageStack(): readonly PageEntry[] {
  const { key, pathname, state } = useLocation();
  const type = useNavigationType();
  const { step = 'begin', extra } = (state as PageState | null) ?? {};
  const entry: PageEntry = { key, path: pathname, extra, isOpenedAbove: step === 'open' };
  const [pages, setPages] = useState<readonly PageEntry[]>([entry]);
  const next = pagesAfter(pages, entry, type === 'POP' ? 'return' : step);
  if (next !== pages) setPages(next);
  return next;
}

const PageContext = createContext<PageEntry | null>(null);

/** Tells the views of a page where they are. */
export function PageScope({ page, children }: { page: PageEntry; children: ReactNode }) {
  return <PageContext value={page}>{children}</PageContext>;
}

/** What the opener of this page passed along. The page checks it: after a reload anything may stand there. */
export function usePageExtra(): unknown {
  return useContext(PageContext)?.extra;
}

/** True when a way back leads to another page. */
export function useIsOpenedAbove(): boolean {
  return useContext(PageContext)?.isOpenedAbove ?? false;
}
