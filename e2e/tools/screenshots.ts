import type { Page } from 'playwright-core';
import { texts as en } from '../../src/i18n/en';
import { texts as zhCn } from '../../src/i18n/zh-cn';
import { Qor } from './qor';
import { emulateColorScheme } from './steps/emulate-color-scheme';
import { untilStill } from './steps/until-still';
import { takeTour, tours } from './tour';

const FOLDER = 'screenshots';
const LANGUAGES = { en, 'zh-CN': zhCn };
const SIZES = [
  { width: 360, height: 800 },
  { width: 900, height: 1100 },
  { width: 1600, height: 900 },
];

const names = process.argv.slice(2);
const unknown = names.find((name) => !tours.has(name));
if (unknown !== undefined) {
  console.error(`There is no subject "${unknown}". There are: ${[...tours.keys()].join(', ')}.`);
  process.exit(1);
}

for (const [name, tour] of tours) {
  if (names.length > 0 && !names.includes(name)) continue;
  for (const [locale, texts] of Object.entries(LANGUAGES)) {
    const qor = await Qor.prepare();
    try {
      await takeTour(tour, qor, { locale, texts, look: (page, view) => photograph(page, `${locale}/${view}`) });
    } finally {
      await qor.dispose();
    }
  }
}
console.log(`The pictures are in the folder "${FOLDER}".`);

async function photograph(page: Page, name: string): Promise<void> {
  for (const size of SIZES) {
    await page.setViewportSize(size);
    for (const colorScheme of ['light', 'dark'] as const) {
      await emulateColorScheme(page, colorScheme);
      await untilStill(page);
      await page.screenshot({ path: `${FOLDER}/${name}-${size.width}-${colorScheme}.png` });
    }
  }
}
