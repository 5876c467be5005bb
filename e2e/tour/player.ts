import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, lookAt, button, menuItem, dialog }) => {
  await button(t.player.openPlayer).click();
  const player = dialog(t.trackDetail.nowPlaying);
  await player.getByRole('button', { name: t.general.addToPlaylist }).click();
  await menuItem(t.general.addToPlaylist).click();
  await lookAt('add-to-playlist', dialog(t.addToPlaylistDialog.title));
  await player.getByRole('button', { name: t.general.more }).click();
  await menuItem('1.0x').click();
  await lookAt('player-speed', page.getByRole('menu'));
  await lookAt('player', player);
};
