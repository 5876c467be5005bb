import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, goTo, button }) => {
  await goTo(t.nav.search);
  await button(t.searchPage.liveRoom.all).click();
  await page.getByRole('search').getByRole('textbox').fill('radio');
  await page.keyboard.press('Enter');
  await page.getByText(t.searchPage.allLoaded).waitFor();
  await look('live-rooms');
};
