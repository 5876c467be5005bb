import { loginPageOf } from '../tools/steps/login-page';
import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button }) => {
  const { control } = qor.standIn;
  const card = (name: string) => page.getByRole('region', { name });
  const logInTo = (name: string) => card(name).getByRole('button', { name: t.account.login }).click();
  const status = (text: string) => page.getByRole('status').getByText(text).waitFor();

  await goTo(t.nav.settings);
  await button(t.settings.accountManagement.title).click();
  await card(t.importPlatform.netease).waitFor();
  await look('accounts');

  await logInTo(t.importPlatform.youtube);
  await status(t.account.windowWaiting);
  await look('login-window');
  await (await loginPageOf(qor.folder)).close();
  await status(t.account.windowClosed);
  await button(t.account.pasteCookies).click();
  await page.getByRole('textbox').fill('SAPISID=1');
  await page.keyboard.press('Enter');
  await look('login-pasted-cookies');
  await button(t.general.back).click();

  control.qr = 'expired';
  await logInTo(t.importPlatform.bilibili);
  await page.getByRole('tab', { name: t.account.qrLogin }).click();
  await status(t.account.qrExpired);
  await look('login-qr-expired');
  control.qr = 'waiting';
  await button(t.account.qrRefresh).click();
  await status(t.account.qrWaiting);
  await look('login-qr');

  await button(t.general.back).click();
  control.qr = 'confirmed';
  control.neteaseRefusesQr = true;
  await logInTo(t.importPlatform.netease);
  await page.getByRole('tab', { name: t.account.qrLogin }).click();
  await status(t.account.qrTooRisky);
  await look('login-qr-refused');
  await button(t.general.back).click();
  await logInTo(t.importPlatform.bilibili);
  await page.getByRole('tab', { name: t.account.qrLogin }).click();
  await card(t.importPlatform.bilibili).getByRole('img', { name: t.account.bilibiliVip }).waitFor();
  await look('accounts-logged-in');
  await card(t.importPlatform.bilibili).getByRole('button', { name: t.account.radioStations }).click();
  await page.getByRole('checkbox').first().waitFor();
  await lookAt('radio-import', page.getByRole('dialog'));
  await button(t.account.logout).click();
  await lookAt('logout', page.getByRole('alertdialog'));
};
