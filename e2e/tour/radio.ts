import type { Tour } from '../tools/tour';

const ROOM = 21_700_001;

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, dialog }) => {
  await goTo(t.nav.search);
  await button(t.searchPage.liveRoom.all).click();
  await page.getByRole('search').getByRole('textbox').fill('radio');
  await page.keyboard.press('Enter');
  await page.getByText(t.searchPage.allLoaded).waitFor();
  await look('live-rooms');

  await goTo(t.nav.radio);
  await button(t.radio.importFromUrl).click();
  await page.getByRole('textbox').fill(`https://live.bilibili.com/${ROOM}`);
  await page.keyboard.press('Enter');
  await page.getByText(t.radio.alreadyExists).waitFor();
  await lookAt('add-station', dialog(t.radio.importFromUrl));
  await button(t.radio.sortTitle).click();
  await look('radio-sorting');
  await button(t.radio.finishSort).click();
  await button(/Late Night Piano Radio/).click();
  await button(t.general.pause).waitFor();
  await look('radio');

  qor.standIn.control.live[ROOM] = 0;
  await page.getByText(t.radio.streamEnded).waitFor();
  await look('radio-waiting');
};
