import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button, dialog }) => {
  await goTo(t.nav.radio);
  await button(t.radio.importFromUrl).click();
  await page.getByRole('textbox').fill('https://live.bilibili.com/21700001');
  await page.keyboard.press('Enter');
  await page.getByText(t.radio.alreadyExists).waitFor();
  await lookAt('add-station', dialog(t.radio.importFromUrl));
  await button(t.radio.sortTitle).click();
  await look('radio-sorting');
};
