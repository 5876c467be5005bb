import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';

/** False while the window is minimised or hidden behind a tab. */
export const isPageVisibleProvider = provider('isPageVisible', (ref) => {
  const { page } = ref.watch(platformProvider);
  ref.onDispose(page.onVisibilityChange(() => ref.invalidateSelf()));
  return page.isVisible();
});
