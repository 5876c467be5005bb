import { setLocale } from '../src/i18n/texts';

// The application also loads its translations before it shows anything.
await setLocale('en');
