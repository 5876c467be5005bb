import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, goTo, button }) => {
  await goTo(t.nav.queue);
  await button(t.player.next).click();
  await button(t.general.pause).waitFor();
  await look('queue');
  await button(t.queue.clear).click();
  await page.getByRole('alertdialog').getByRole('button', { name: t.queue.clearButton }).click();
  await look('queue-empty');
};
