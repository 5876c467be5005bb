import axe, { type AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { texts } from '../src/i18n/en';
import { fillLibrary } from '../stand-in/demo/demo-library';
import { it } from './tools/journey';
import { tour, untilStill } from './tour';

const PHONE = { width: 360, height: 800 };
const DESKTOP = { width: 1600, height: 900 };

it('shows nothing that people with a disability would seriously stumble over', async ({ qor }) => {
  await fillLibrary(qor.folder, qor.standIn);
  const page = await qor.open({ reducedMotion: 'reduce' });
  await page.evaluate(axe.source);
  const faults: string[] = [];
  await tour(page, texts, async (view) => {
    for (const size of [PHONE, DESKTOP]) {
      await page.setViewportSize(size);
      // In the dark nothing changes but the colours.
      for (const [colorScheme, rules] of [['light'], ['dark', 'color-contrast']] as const) {
        await page.emulateMedia({ colorScheme });
        await untilStill(page);
        faults.push(
          ...(await seriousFaults(page, rules)).map((fault) => `${view}, ${size.width}, ${colorScheme}: ${fault}`),
        );
      }
    }
  });
  expect(faults).toEqual([]);
});

async function seriousFaults(page: Page, rules?: string): Promise<string[]> {
  const { violations } = await page.evaluate<AxeResults>(`axe.run(${JSON.stringify(rules ? { runOnly: rules } : {})})`);
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id} ${html} ${failureSummary}`));
}
