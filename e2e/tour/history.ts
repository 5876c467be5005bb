import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button }) => {
  await goTo(t.nav.settings);
  await button(t.settings.playHistory.subtitle).click();
  const play = page.locator('[data-index="1"] [data-row-focus]');
  await play.waitFor();
  await look('history');
  await play.click({ delay: 700 });
  await lookAt('history-selection', button(t.selectionMode.exitMode));
  await page.getByLabel(t.playHistoryPage.selectDateHelp).fill('2021-03-03');
  await page.getByRole('main').getByRole('button', { name: t.playHistoryPage.search }).click();
  await look('history-empty');
};
