import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, menuItem, dialog }) => {
  const { createPlaylist, importPlaylist, importPreview, main } = t.library;
  const form = dialog(importPlaylist.title);
  const importLink = async (link: string) => {
    await form.getByLabel('URL').fill(link);
    await form.getByRole('button', { name: importPlaylist.import, exact: true }).click();
  };
  await goTo(t.nav.library);
  await button(main.importPlaylist).click();
  await importLink('https://space.bilibili.com/1/favlist?fid=1700303');
  await form.getByRole('alert').waitFor();
  await look('import-refused');
  await form.getByLabel('URL').fill('https://open.spotify.com/playlist/qorPlaylist00000000010');
  await form.getByLabel(importPlaylist.nameLabel).fill('Night Ferry');
  await look('import-search-sources');
  await page.keyboard.press('Enter');

  const preview = dialog(importPreview.title);
  const unmatched = preview.getByRole('group', { name: 'Fjordlys' });
  await unmatched.getByRole('button', { name: t.general.expand }).click();
  await look('import-preview');
  await unmatched.getByRole('textbox').fill('Kumo');
  await page.keyboard.press('Enter');
  await unmatched.getByRole('button', { pressed: false, name: 'Kumo' }).first().click();
  await look('import-manual-match');
  await preview.getByRole('button', { name: importPreview.createPlaylist({ n: 4 }) }).click();
  await preview.getByRole('textbox', { name: createPlaylist.nameLabel }).waitFor();
  await look('import-name-taken');
  await preview.getByRole('button', { name: t.general.cancel }).click();

  qor.standIn.control.fail['/x/v3/fav/resource/list'] = { delayMs: 600_000 };
  await button(/^默认收藏夹/).click({ button: 'right' });
  await menuItem(main.refreshPlaylist).click();
  await page.getByText(t.importSource.refreshingImport).last().waitFor();
  await look('library-refreshing');
  await button(main.importPlaylist).click();
  await importLink('https://space.bilibili.com/1/favlist?fid=1700302');
  await lookAt('import-running', form);
};
