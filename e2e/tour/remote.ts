import { storeLogins } from '../tools/store-logins';
import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, menuItem, dialog }) => {
  const { fail, playlists } = qor.standIn.control;
  const sheet = dialog(t.remote.dialogTitleYoutube);
  const row = (name: string) => page.getByRole('checkbox', { name });

  await goTo(t.nav.library);
  await button(/^Night Ferry/).click();
  await button(/Kumo Drive YouTube/).click({ button: 'right' });
  // Fail every request to this endpoint, not just the next one, because a chart may be loading from it too.
  fail['/youtubei/v1/browse'] = 502;
  await menuItem(t.remote.addToFavorites).click();
  await sheet.getByRole('alert').waitFor();
  await look('remote-load-failed');
  delete fail['/youtubei/v1/browse'];
  const ofAccount = playlists.youtube.splice(0);
  await sheet.getByRole('button', { name: t.error.retry }).click();
  await sheet.getByText(t.remote.noPlaylistsHint).waitFor();
  await lookAt('remote-empty', sheet);
  playlists.youtube.push(...ofAccount);

  await button(/Kumo Drive YouTube/).hover();
  await page.mouse.down();
  await button(t.selectionMode.selectAll).waitFor();
  await page.mouse.up();
  await button(t.selectionMode.selectAll).click();
  await page
    .locator('header', { has: button(t.selectionMode.exitMode) })
    .getByRole('button', { name: t.general.more })
    .click();
  await menuItem(t.remote.addToFavorites).click();
  await row('For my ears only').and(page.locator('[aria-busy=false]')).waitFor();
  await row('Nothing yet').click();
  await look('add-to-remote');
  await button(t.remote.createPlaylist).click();
  await lookAt('new-remote-playlist', dialog(t.remote.createPlaylist));
};

tour.prepare = storeLogins;
