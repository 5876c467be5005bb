import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, button, dialog }) => {
  await button(t.trackDetail.expandPanel).click();
  await page.getByRole('heading', { name: t.trackDetail.topComments }).waitFor();
  await look('detail-panel');
  await button(t.player.openPlayer).click();
  await dialog(t.trackDetail.nowPlaying).getByRole('button', { name: t.player.info }).click();
  await lookAt('track-info', dialog(t.player.videoInfo));
};
