import { Box, CircularProgress, Slide } from '@mui/material';
import { type ReactNode, Suspense } from 'react';
import { Route as RouteMatch, Routes } from 'react-router';
import { TransitionGroup } from 'react-transition-group';
import { PageScope } from './navigation/navigation';
import type { PageEntry } from './navigation/page-stack';
import { routeFor } from './navigation/routes';

/** The pages of the frame on top of each other. Those below keep their state and their place. */
export function PageLayers({ pages }: { pages: readonly PageEntry[] }) {
  return pages.map((page, index) => (
    <Layer key={page.key} isVisible={index === pages.length - 1}>
      <PageView page={page} />
    </Layer>
  ));
}

/** Pages that slide up over the frame, and down again when they are left. */
export function FullScreenLayers({ pages }: { pages: readonly PageEntry[] }) {
  return (
    <TransitionGroup component={null}>
      {pages.map((page) => (
        <Slide key={page.key} direction="up" timeout={300}>
          <Box sx={{ position: 'fixed', inset: 0, zIndex: 'appBar', bgcolor: 'background.default' }}>
            <PageView page={page} />
          </Box>
        </Slide>
      ))}
    </TransitionGroup>
  );
}

function Layer({ isVisible, children }: { isVisible: boolean; children: ReactNode }) {
  return (
    <Box inert={!isVisible} sx={{ position: 'absolute', inset: 0, visibility: isVisible ? 'visible' : 'hidden' }}>
      {children}
    </Box>
  );
}

function PageView({ page }: { page: PageEntry }) {
  const route = routeFor(page.path);
  if (!route) return null;
  return (
    <PageScope page={page}>
      <Suspense fallback={<PageProgress />}>
        <Routes location={page.path}>
          <RouteMatch path={route.path} element={<route.Page />} />
        </Routes>
      </Suspense>
    </PageScope>
  );
}

/** Appears after a moment: most pages are there sooner. */
function PageProgress() {
  return (
    <Box
      sx={{
        height: 1,
        display: 'grid',
        placeContent: 'center',
        animation: 'appear 200ms 300ms both',
        '@keyframes appear': { from: { opacity: 0 } },
      }}
    >
      <CircularProgress />
    </Box>
  );
}
