import { Box } from '@mui/material';
import { ResponsiveScaffold } from './layouts/responsive-scaffold';
import { type Destination, destinationOf } from './navigation/destinations';
import { useNavigation, usePageStack } from './navigation/navigation';
import type { PageEntry } from './navigation/page-stack';
import { routeFor } from './navigation/routes';
import { FullScreenLayers, PageLayers } from './page-layers';
import { useDialogs } from './widgets/dialogs/dialog-host';
import { ToastHost } from './widgets/feedback/toast-host';
import { MiniPlayerSwitch } from './widgets/player/mini-player-switch';

/** The frame, the pages in it and those that lie over it. */
export function AppShell() {
  const navigation = useNavigation();
  const dialogs = useDialogs();
  const pages = usePageStack();
  const isFramed = ({ path }: PageEntry) => !routeFor(path)?.isFullScreen;
  const framed = pages.filter(isFramed);
  // A toast's button may open a page from the player, which then makes way for it.
  const covering = pages.slice(pages.findLastIndex(isFramed) + 1);
  const isCovered = covering.length > 0;
  const top = framed.at(-1)?.path ?? '';

  const select = ({ path }: Destination) => {
    dialogs.closeAll();
    navigation.begin(path);
  };
  return (
    <Box sx={{ position: 'relative', height: 1 }}>
      <ResponsiveScaffold
        selected={destinationOf(top)}
        onSelect={select}
        player={<MiniPlayerSwitch />}
        isCovered={isCovered}
      >
        <PageLayers pages={framed} isCovered={isCovered} />
        <ToastHost place={isCovered ? 'window' : 'box'} />
      </ResponsiveScaffold>
      <FullScreenLayers pages={covering} />
    </Box>
  );
}
