import { useEffect, useEffectEvent } from 'react';
import { ResponsiveScaffold } from './layouts/responsive-scaffold';
import { type Destination, destinationOf } from './navigation/destinations';
import { useNavigation, usePageStack } from './navigation/navigation';
import { routeFor, START_PATH } from './navigation/routes';
import { FullScreenLayers, PageLayers } from './page-layers';
import { useDialogs } from './widgets/dialog-host';

/** The frame, the pages in it and those that lie over it. */
export function AppShell() {
  const navigation = useNavigation();
  const dialogs = useDialogs();
  const pages = usePageStack();
  const framed = pages.filter(({ path }) => !routeFor(path)?.isFullScreen);
  const covering = pages.filter(({ path }) => routeFor(path)?.isFullScreen);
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
    <>
      <ResponsiveScaffold selected={destinationOf(top)} onSelect={select} player={null}>
        <PageLayers pages={framed} />
      </ResponsiveScaffold>
      <FullScreenLayers pages={covering} />
    </>
  );
}
