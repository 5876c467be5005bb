import { type ComponentType, lazy } from 'react';
import { matchPath } from 'react-router';

/** A view and the paths that lead to it. */
export interface Route {
  readonly path: string;
  readonly Page: ComponentType;
  /** Slides up over the whole window instead of filling the frame. */
  readonly isFullScreen?: boolean;
}

/** The first match counts. */
const routes: readonly Route[] = [
  { path: '/search', Page: lazy(async () => ({ default: (await import('../pages/search/search-page')).SearchPage })) },
  { path: '/queue', Page: lazy(async () => ({ default: (await import('../pages/queue/queue-page')).QueuePage })) },
  {
    path: '/library',
    Page: lazy(async () => ({ default: (await import('../pages/library/library-page')).LibraryPage })),
  },
  {
    path: '/library/:id',
    Page: lazy(async () => ({ default: (await import('../pages/library/playlist-detail-page')).PlaylistDetailPage })),
  },
  {
    path: '/player',
    Page: lazy(async () => ({ default: (await import('../pages/player/player-page')).PlayerPage })),
    isFullScreen: true,
  },
];

export function routeFor(path: string): Route | undefined {
  return routes.find((route) => matchPath(route.path, path));
}
