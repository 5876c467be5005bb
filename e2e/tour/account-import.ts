import { storeLogins } from '../tools/store-logins';
import type { Tour } from '../tools/tour';

const FOLDERS = '/x/v3/fav/folder/created/list';
const VIDEOS = '/x/v3/fav/resource/list';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, dialog }) => {
  const { fail, playlists } = qor.standIn.control;
  const sheet = dialog(t.account.selectPlaylists);
  const card = page.getByRole('region', { name: t.importPlatform.bilibili });
  const openSheet = () => card.getByRole('button', { name: t.account.playlists }).click();
  const folder = sheet.getByRole('checkbox', { name: '深夜循环' });
  const importButton = button(t.account.importSelected({ count: 1 }));

  await goTo(t.nav.settings);
  await button(t.settings.accountManagement.title).click();
  await openSheet();
  await folder.click();
  await look('account-playlists');
  fail[VIDEOS] = { status: 404 };
  await importButton.click();
  await sheet.getByRole('alert').waitFor();
  await look('account-import-failed');
  fail[VIDEOS] = { delayMs: 600_000 };
  await folder.click();
  await importButton.click();
  await sheet.getByRole('status').waitFor();
  await lookAt('account-importing', sheet);

  fail[FOLDERS] = { status: 502, times: 1 };
  await openSheet();
  await sheet.getByText(t.remote.error.unknown({ code: 'LOAD' })).waitFor();
  await look('account-playlists-failed');
  playlists.bilibili.length = 0;
  await sheet.getByRole('button', { name: t.error.retry }).click();
  await sheet.getByText(t.account.noPlaylists).waitFor();
  await lookAt('account-playlists-empty', sheet);
};

tour.prepare = storeLogins;
