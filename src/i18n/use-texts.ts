import { useSyncExternalStore } from 'react';
import type { AppLocale } from './locale';
import { currentLocale, localeChanges, t } from './texts';
import type { Texts } from './zh-cn';

/**
 * The texts, for views: `const t = useTexts()`. Draws the view again when the language changes, so a view that
 * shows counts or times formatted for the language calls it too.
 */
export function useTexts(): Texts {
  return useSyncExternalStore(subscribe, () => t);
}

export function useLocale(): AppLocale {
  return useSyncExternalStore(subscribe, () => currentLocale);
}

function subscribe(onChange: () => void): () => void {
  return localeChanges.listen(onChange);
}
