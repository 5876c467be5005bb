import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, button }) => {
  await button(t.player.openPlayer).waitFor();
  // Narrow windows have no panel.
  if (await button(t.trackDetail.expandPanel).isVisible()) {
    await button(t.trackDetail.expandPanel).click();
    await page.getByRole('heading', { name: t.player.audioInfo }).waitFor();
    await look('detail-panel');
  }
};
