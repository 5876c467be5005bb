export type AppLocale = 'zhCn' | 'en' | 'zhTw';

/** BCP 47 tags. */
export const languageTags: Readonly<Record<AppLocale, string>> = { zhCn: 'zh-CN', en: 'en', zhTw: 'zh-TW' };

const appLocales: readonly AppLocale[] = ['zhCn', 'en', 'zhTw'];

/** The best locale for the user's languages, which are listed by preference. */
export function localeForLanguages(tags: readonly string[]): AppLocale {
  for (const tag of tags) {
    const locale = localeForTag(tag);
    // `zhCn` may also be the fallback for an unsupported language. If so, try the next tag.
    if (locale !== 'zhCn' || /^zh(?![a-z])/.test(tag)) return locale;
  }
  return 'zhCn';
}

function localeForTag(tag: string): AppLocale {
  const parts = /^([a-z]{2,3})(?:[-_][A-Za-z]{4})?(?:[-_]([A-Z]{2}|\d{3}))?$/.exec(tag);
  if (!parts) return 'zhCn';
  const [, language, country] = parts;
  const sameLanguage = appLocales.filter((locale) => languageOf(locale) === language);
  if (sameLanguage.length === 1 && sameLanguage[0]) return sameLanguage[0];
  const candidates = sameLanguage.length > 0 ? sameLanguage : appLocales;
  return candidates.find((locale) => countryOf(locale) === country) ?? 'zhCn';
}

function languageOf(locale: AppLocale): string | undefined {
  return languageTags[locale].split('-')[0];
}

function countryOf(locale: AppLocale): string | undefined {
  return languageTags[locale].split('-')[1];
}
