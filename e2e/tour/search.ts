import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button }) => {
  await goTo(t.nav.search);
  await look('search');
  await page.getByRole('search').getByRole('textbox').fill('Ferry Kumo');
  await page.keyboard.press('Enter');
  const video = button(new RegExp(`^Three Rooms .*${t.importPlatform.bilibili}`));
  await video.click();
  await button(t.general.pause).waitFor();
  await button(t.general.collapse).waitFor();
  await look('search-results');
  await video.click({ button: 'right' });
  await lookAt('track-menu', page.getByRole('menu'));
  await video.focus();
  await page.keyboard.down('Space');
  await page.getByRole('checkbox').first().waitFor();
  await page.keyboard.up('Space');
  await look('selection');
};
