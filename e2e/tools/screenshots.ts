import { texts as en } from '../../src/i18n/en';
import { texts as zhCn } from '../../src/i18n/zh-cn';
import { fillLibrary } from '../../stand-in/demo/demo-library';
import { tour, untilStill } from '../tour';
import { Qor } from './qor';

const FOLDER = 'screenshots';
const LANGUAGES = { en, 'zh-CN': zhCn };
const SIZES = [
  { width: 360, height: 800 },
  { width: 900, height: 1100 },
  { width: 1600, height: 900 },
];

for (const [locale, texts] of Object.entries(LANGUAGES)) {
  const qor = await Qor.prepare();
  try {
    await fillLibrary(qor.folder, qor.standIn);
    const page = await qor.open({ locale, reducedMotion: 'reduce' });
    await tour(page, texts, async (view) => {
      for (const size of SIZES) {
        await page.setViewportSize(size);
        for (const colorScheme of ['light', 'dark'] as const) {
          await page.emulateMedia({ colorScheme });
          await untilStill(page);
          await page.screenshot({ path: `${FOLDER}/${locale}/${view}-${size.width}-${colorScheme}.png` });
        }
      }
    });
  } finally {
    await qor.dispose();
  }
}
console.log(`The pictures are in the folder "${FOLDER}".`);
