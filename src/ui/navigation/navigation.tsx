import { createContext, type ReactNode, useContext, useState } from 'react';
import { type NavigateFunction, useLocation, useNavigate, useNavigationType } from 'react-router';
import { goBack, isOnClosedOverlay, notePage } from './overlays';
import { type PageEntry, pagesAfter, type Step } from './page-stack';

interface PageState {
  readonly step?: Step;
}

export interface Navigation {
  /** Puts a page above the present one. */
  open(path: string): void;
  /** Leaves all pages behind. */
  begin(path: string): void;
  back(): void;
}

const NavigationContext = createContext<Navigation | null>(null);

/** Lets the views below change the page. */
export function NavigationScope({ children }: { children: ReactNode }) {
  const navigate = useNavigate();
  // The router has a new function for each page, with which all views would be drawn anew. The first one serves for
  // good, as our paths are whole.
  const [navigation] = useState(() => navigationBy(navigate));
  return <NavigationContext value={navigation}>{children}</NavigationContext>;
}

export function useNavigation(): Navigation {
  const navigation = useContext(NavigationContext);
  if (!navigation) throw new Error('This view stands outside the navigation');
  return navigation;
}

function navigationBy(navigate: NavigateFunction): Navigation {
  const step = (path: string, state: PageState) => {
    // A second press on the way.
    if (path === window.location.pathname) return;
    void navigate(path, { state, replace: isOnClosedOverlay() });
    notePage();
  };
  return {
    open: (path) => step(path, { step: 'open' }),
    begin: (path) => step(path, { step: 'begin' }),
    back: goBack,
  };
}

/** The pages on top of each other, the visible one last. */
export function usePageStack(): readonly PageEntry[] {
  const { key, pathname, state } = useLocation();
  const type = useNavigationType();
  const { step = 'begin' } = (state as PageState | null) ?? {};
  const entry: PageEntry = { key, path: pathname, isOpenedAbove: step === 'open' };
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

/** True when a way back leads to another page. */
export function useIsOpenedAbove(): boolean {
  return useContext(PageContext)?.isOpenedAbove ?? false;
}
