import { Box } from '@mui/material';
import { useEffect, useEffectEvent } from 'react';
import { playlistRepositoryProvider } from '../data/repositories/playlist-repository';
import type { Container } from '../state/container';
import { useContainer } from '../state/react';
import { ResponsiveScaffold } from './layouts/responsive-scaffold';
import { type Destination, destinationOf } from './navigation/destinations';
import { useNavigation, usePageStack } from './navigation/navigation';
import { routeFor } from './navigation/routes';
import { FullScreenLayers, PageLayers } from './page-layers';
import { useDialogs } from './widgets/dialogs/dialog-host';
import { NetworkStatusBanner } from './widgets/feedback/network-status-banner';
import { ToastHost } from './widgets/feedback/toast-host';
import { MiniPlayerSwitch } from './widgets/player/mini-player-switch';

/** The frame, the pages in it and those that lie over it. */
export function AppShell() {
  const navigation = useNavigation();
  const dialogs = useDialogs();
  const pages = usePageStack();
  const framed = pages.filter(({ path }) => !routeFor(path)?.isFullScreen);
  const covering = pages.filter(({ path }) => routeFor(path)?.isFullScreen);
  const isCovered = covering.length > 0;
  const top = framed.at(-1)?.path ?? '';

  const container = useContainer();
  const begin = useEffectEvent((path: string) => navigation.begin(path));
  const isAtStart = pages.some(({ path }) => !routeFor(path));
  useEffect(() => {
    if (!isAtStart) return;
    void startPath(container).then((path) => {
      // The person may be on the way to another page by now.
      if (!routeFor(window.location.pathname)) begin(path);
    });
  }, [isAtStart, container]);

  const select = ({ path }: Destination) => {
    dialogs.closeAll();
    navigation.begin(path);
  };
  return (
    <Box sx={{ height: 1, display: 'flex', flexDirection: 'column' }}>
      <NetworkStatusBanner />
      <Box sx={{ position: 'relative', flex: 1, minHeight: 0 }}>
        <ResponsiveScaffold
          selected={isAtStart ? undefined : destinationOf(top)}
          onSelect={select}
          player={<MiniPlayerSwitch />}
          isCovered={isCovered}
        >
          <PageLayers pages={framed} isCovered={isCovered} />
          <ToastHost place={isCovered ? 'window' : 'box'} />
        </ResponsiveScaffold>
        <FullScreenLayers pages={covering} />
      </Box>
    </Box>
  );
}

/** The library greets whoever has playlists; whoever has none begins with a search. */
async function startPath(container: Container): Promise<string> {
  const playlists = await container.read(playlistRepositoryProvider).count();
  const path = playlists > 0 ? '/library' : '/search';
  // So that it shows at once.
  await routeFor(path)?.code.load();
  return path;
}
