import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { chooseFolder, FAVORITES, openFavoritesWith } from '../tools/steps/download-steps';
import type { Tour } from '../tools/tour';

const STREAMS = '*.bilivideo.com';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, menuItem, dialog }) => {
  const { createPlaylist, detail, downloadedPage, main } = t.library;
  const manager = t.settings.downloadManager;
  const row = (name: string) => page.getByRole('main').getByRole('button', { name }).first();
  const section = (name: string) => page.getByRole('heading', { name });
  const music = join(qor.folder, 'Music');
  await mkdir(music);

  await goTo(t.nav.library);
  await openFavoritesWith(page, t, qor.standIn, ['潮汐来信', 'Paper Lanterns', 'Three Rooms', 'Blue Hour']);
  await row('Three Rooms').click();
  await button(detail.downloadAll).click();
  await page.getByRole('alertdialog').getByRole('button', { name: detail.download }).click();
  await button(t.downloadPathSetup.selectFolder).click();
  qor.standIn.control.fail[STREAMS] = { bytesPerSecond: 50_000 };
  await chooseFolder(page, t, music);

  await button(detail.view).click();
  await page.getByText('MB').nth(2).waitFor();
  await page.getByRole('button', { name: manager.pause }).last().click();
  await section(manager.paused).waitFor();
  await look('download-manager');
  delete qor.standIn.control.fail[STREAMS];
  for (const command of [manager.pauseAll, manager.resumeAll]) {
    await button(t.general.more).click();
    await menuItem(command).click();
  }
  await section(`${manager.completed} 6`).waitFor();
  await button(t.general.back).click();
  await button(detail.downloadAll).waitFor();
  await look('playlist-downloaded');

  await button(t.general.back).click();
  await page.getByRole('button', { name: t.library.downloaded, exact: true }).click();
  await button(downloadedPage.syncLocalFiles).waitFor();
  await look('downloaded');
  await row(FAVORITES).click();
  await row('Three Rooms').click();
  await look('downloaded-category');

  await goTo(t.nav.library);
  await button(main.importPlaylist).waitFor();
  await row(FAVORITES).click({ button: 'right' });
  await menuItem(main.editPlaylist).click();
  const form = dialog(createPlaylist.editTitle);
  await form.getByRole('textbox', { name: createPlaylist.nameLabel }).fill('Renamed');
  await look('playlist-edit-imported');
  await form.getByRole('button', { name: createPlaylist.save }).click();
  await form.waitFor({ state: 'hidden' });
  await lookAt('downloads-left-behind', dialog(createPlaylist.downloadFileNotice));
};
