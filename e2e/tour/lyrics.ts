import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, button, menuItem, dialog }) => {
  const currentLine = page.getByRole('group', { name: t.lyrics.lyrics }).locator('[aria-current=true]');
  const player = dialog(t.trackDetail.nowPlaying);
  const more = player.getByRole('button', { name: t.general.more });
  await button(t.player.openPlayer).click();
  await page.setViewportSize({ width: 360, height: 800 });
  await player.getByRole('button', { name: t.lyrics.lyrics, exact: true }).press('Enter');
  await currentLine.waitFor();

  await more.click();
  await page.getByRole('menuitemcheckbox', { name: t.lyrics.adjustOffset }).click();
  await more.click();
  await menuItem(t.lyrics.displayMode).click();
  await page.getByRole('menuitemradio', { name: t.lyrics.displayPreferTranslated }).click();
  await currentLine.locator('small').waitFor();
  await look('lyrics');

  await more.click();
  await menuItem(t.lyrics.searchLyrics).click();
  const sheet = dialog(t.lyrics.searchLyrics);
  await sheet.getByRole('textbox').fill('苏晚舟');
  await page.keyboard.press('Enter');
  await sheet.getByText(t.lyrics.translated).first().waitFor();
  await lookAt('lyrics-search', sheet);
  await page.keyboard.press('Escape');
  await player.waitFor({ state: 'hidden' });

  await button(t.trackDetail.expandPanel).click();
  await page.getByRole('button', { name: t.lyrics.lyrics, exact: true }).click();
  const opened = page.context().waitForEvent('page');
  await button(t.lyrics.openLyricsWindow).click();
  const lyricsWindow = await opened;
  await lyricsWindow.getByRole('button', { name: t.lyrics.windowStyleSettings }).click();
  await lyricsWindow.getByRole('button', { name: t.lyrics.windowOutline, exact: true }).click();
  // Make inactive lines opaque, because their default opacity, which users can change, is below the required contrast.
  await lyricsWindow.getByRole('slider', { name: t.lyrics.windowInactiveOpacity }).press('End');
  await look('lyrics-style', lyricsWindow);
  await lyricsWindow.keyboard.press('Escape');
  await lyricsWindow.getByRole('dialog').waitFor({ state: 'hidden' });
  await look('lyrics-window', lyricsWindow);
};
