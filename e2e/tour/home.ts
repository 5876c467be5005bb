import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button }) => {
  await goTo(t.nav.home);
  await page.getByRole('group', { name: t.importPlatform.netease }).getByRole('button').first().waitFor();
  await look('home');
  await page.getByRole('heading', { name: t.home.recentlyPlayed }).scrollIntoViewIfNeeded();
  await look('home-end');

  await button(t.home.viewAll).click();
  const place = page.getByRole('tabpanel').getByRole('button').first();
  await place.waitFor();
  await look('explore');
  await place.click({ delay: 700 });
  await lookAt('explore-selection', button(t.selectionMode.exitMode));
};
