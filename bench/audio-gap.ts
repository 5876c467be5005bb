import { measureGap } from '../e2e/audio-page/measure-gap';
import { openAudioPage } from '../e2e/audio-page/open-audio-page';
import { median, type Print } from './timing';

const RUNS = 9;

const media = {
  'fragmented.m4a': 'AAC as Bilibili delivers it',
  webm: 'Opus as YouTube delivers it',
  m4a: 'plain AAC files',
} as const;

/** The silence between two tracks, as it leaves the page. */
export async function benchAudioGap(print: Print): Promise<void> {
  const open = await openAudioPage();
  for (const format of ['fragmented.m4a', 'webm', 'm4a'] as const) {
    const gaps: number[] = [];
    for (let run = 0; run < RUNS; run += 1) gaps.push(await measureGap(open, format));
    const [least, most] = [Math.min(...gaps), Math.max(...gaps)];
    const range = `${least.toFixed(1)} to ${most.toFixed(1)}; below 0 both are heard`;
    print(`${media[format]}: ${median(gaps).toFixed(1)} ms between two tracks (${range})`);
  }
  await open.close();
}
