import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ page, t, look, lookAt, goTo, button, dialog }) => {
  const { settings } = t;
  const tile = (title: string) => page.getByRole('main').getByText(title, { exact: true });
  const visit = async (title: string, sign: string, view: string) => {
    await tile(title).click();
    await tile(sign).waitFor();
    await look(view);
    await page.goBack();
  };

  await goTo(t.nav.settings);
  await tile(settings.appearance).waitFor();
  await look('settings');
  await tile(settings.theme.title).click();
  await lookAt('settings-theme', dialog(settings.theme.selectTitle));
  await tile(settings.themeColor.title).click();
  await button(settings.themeColor.customColor).click();
  await lookAt('settings-palette', dialog(settings.themeColor.customColor));
  await lookAt('settings-color', dialog(settings.themeColor.selectTitle));
  await tile(settings.font.title).click();
  await lookAt('settings-font', dialog(settings.font.selectTitle));
  await tile(settings.language.title).click();
  await lookAt('settings-language', dialog(settings.language.selectTitle));
  await button(settings.rememberPosition.configRewind).click();
  await lookAt('settings-rewind', dialog(settings.rewindSettings.title));
  await tile(settings.imageCache.title).click();
  await lookAt('settings-image-cache', dialog(settings.imageCache.title));
  await tile(settings.lyricsCache.title).click();
  await lookAt('settings-lyrics-cache', dialog(settings.lyricsCache.title));

  const lyrics = settings.lyricsSourceSettings;
  const autoMatch = page.getByRole('switch', { name: settings.autoMatchLyrics.title });
  if (!(await autoMatch.isChecked())) await autoMatch.click();
  await button(lyrics.title).click();
  await tile(lyrics.sourceLrclib).waitFor();
  await look('settings-lyrics-sources');
  await button(lyrics.aiSectionTitle).click();
  await lookAt('settings-lyrics-ai', dialog(lyrics.aiSectionTitle));
  await page.goBack();

  await visit(settings.audioQuality.title, t.audioSettings.qualityLevel.title, 'settings-audio');
  await visit(settings.homeRankingSettings.title, settings.homeRankingSettings.hint, 'settings-home-ranking');
  await visit(settings.userGuide.title, t.userGuide.quickStart.title, 'user-guide');
  await visit(settings.openSource.title, 'Protocol research', 'licenses');
};
