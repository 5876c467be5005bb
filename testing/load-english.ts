import { setLocale } from '../src/i18n/texts';

// Every test file finds the texts loaded, as every part of the application does.
await setLocale('en');
