import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ qor, page, t, look }) => {
  qor.standIn.control.isOffline = true;
  await page.goto(new URL('/nowhere', page.url()).href);
  await page.getByRole('heading', { name: t.error.notFound }).waitFor();
  await page.getByText(t.networkStatus.noNetwork).waitFor();
  await look('not-found-offline');

  const second = await page.context().newPage();
  await second.goto(page.url());
  await second.getByRole('button', { name: t.window.useHere }).waitFor();
  await look('second-window', second);
};
