import { Box } from '@mui/material';
import { useEffect, useEffectEvent } from 'react';
import { ResponsiveScaffold } from './layouts/responsive-scaffold';
import { type Destination, destinationOf } from './navigation/destinations';
import { useNavigation, usePageStack } from './navigation/navigation';
import { routeFor, START_PATH } from './navigation/routes';
import { FullScreenLayers, PageLayers } from './page-layers';
import { useDialogs } from './widgets/dialog-host';
import { NetworkStatusBanner } from './widgets/network-status-banner';
import { MiniPlayer } from './widgets/player/mini-player';
import { ToastHost } from './widgets/toast-host';

/** The frame, the pages in it and those that lie over it. */
export function AppShell() {
  const navigation = useNavigation();
  const dialogs = useDialogs();
  const pages = usePageStack();
  const framed = pages.filter(({ path }) => !routeFor(path)?.isFullScreen);
  const covering = pages.filter(({ path }) => routeFor(path)?.isFullScreen);
  const isCovered = covering.length > 0;
  const top = framed.at(-1)?.path ?? START_PATH;

  const start = useEffectEvent(() => navigation.begin(START_PATH));
  const isLost = pages.some(({ path }) => !routeFor(path));
  useEffect(() => {
    if (isLost) start();
  }, [isLost]);

  const select = ({ path }: Destination) => {
    dialogs.closeAll();
    navigation.begin(path);
  };
  return (
    <Box sx={{ height: 1, display: 'flex', flexDirection: 'column' }}>
      <NetworkStatusBanner />
      <Box sx={{ position: 'relative', flex: 1, minHeight: 0 }}>
        <ResponsiveScaffold
          selected={destinationOf(top)}
          onSelect={select}
          player={<MiniPlayer />}
          isCovered={isCovered}
        >
          <PageLayers pages={framed} isCovered={isCovered} />
          <ToastHost />
        </ResponsiveScaffold>
        <FullScreenLayers pages={covering} />
      </Box>
    </Box>
  );
}
