import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button }) => {
  const viewAll = page.getByRole('button', { name: t.home.viewAll });
  const rows = page.locator('[data-index] [data-row-focus]');
  await goTo(t.nav.home);
  await page.getByRole('group', { name: t.importPlatform.netease }).getByRole('button').first().waitFor();
  await look('home');
  await page.getByRole('main').getByRole('button').last().scrollIntoViewIfNeeded();
  await look('home-end');

  await viewAll.first().click();
  await rows.first().waitFor();
  await look('explore');
  await rows.first().click({ delay: 700 });
  await lookAt('explore-selection', button(t.selectionMode.exitMode));
  await button(t.general.back).click();

  await viewAll.last().click();
  await rows.nth(1).waitFor();
  await look('history');
  await rows.nth(1).click({ button: 'right' });
  await lookAt('history-menu', page.getByRole('menu'));
  await rows.nth(1).click({ delay: 700 });
  await lookAt('history-selection', button(t.selectionMode.exitMode));
  await page.getByLabel(t.playHistoryPage.selectDateHelp).fill('2021-03-03');
  await page.getByRole('main').getByRole('button', { name: t.playHistoryPage.search }).click();
  await look('history-empty');
};
