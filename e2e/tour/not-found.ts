import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look }) => {
  await page.goto(new URL('/nowhere', page.url()).href);
  await page.getByRole('heading', { name: t.error.notFound }).waitFor();
  await look('not-found');
};
