import { mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { writeWhole } from './write-whole';

it('deletes the drafts of earlier runs, and nothing else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'qor-drafts-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  for (const name of ['left.json.1.qor-draft', 'notes.tmp']) {
    await writeFile(join(folder, name), '');
    await utimes(join(folder, name), 0, 0);
  }
  await writeFile(join(folder, 'written-now.json.2.qor-draft'), '');
  await writeWhole(join(folder, 'a.json'), '{}');
  expect((await readdir(folder)).sort()).toEqual(['a.json', 'notes.tmp', 'written-now.json.2.qor-draft']);
});
