import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button, menuItem, dialog }) => {
  await goTo(t.nav.library);
  const playlist = page.getByRole('main').getByRole('button', { name: /^Night Ferry/ });
  await playlist.waitFor();
  await look('library');
  await button(t.library.main.newPlaylist).click();
  await lookAt('playlist-new', dialog(t.library.createPlaylist.createTitle));
  await button(t.library.main.sortPlaylists).click();
  await look('library-sorting');
  await button(t.library.main.finishSort).click();
  await playlist.click({ button: 'right' });
  await menuItem(t.library.main.deletePlaylist).click();
  await lookAt('playlist-delete', page.getByRole('alertdialog'));
  await playlist.click({ button: 'right' });
  await menuItem(t.library.main.editPlaylist).click();
  await button(t.library.createPlaylist.clickToChangeCover).click();
  await lookAt('playlist-cover', dialog(t.library.coverPicker.title));
  await lookAt('playlist-edit', dialog(t.library.createPlaylist.editTitle));
  await playlist.click();
  await button(t.library.addAll).click();
  await look('playlist');
};
