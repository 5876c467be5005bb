import { storeLogins } from '../tools/store-logins';
import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button, menuItem, dialog }) => {
  const row = (name: string) => page.getByRole('checkbox', { name });

  await goTo(t.nav.settings);
  await button(t.settings.accountManagement.title).click();
  const card = page.getByRole('region', { name: t.importPlatform.bilibili });
  await card.getByRole('button', { name: t.account.playlists }).click();
  await row('深夜循环').click();
  await lookAt('account-playlists', dialog(t.account.selectPlaylists));

  await goTo(t.nav.library);
  await button(/^Night Ferry/).click();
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
