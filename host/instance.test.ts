import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { claimInstance } from './instance';

it('tells two data folders apart, however long their common beginning', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'qor-instance-'));
  const claim = async (name: string) => {
    const folder = join(parent, '音乐'.repeat(20), name);
    await mkdir(folder, { recursive: true });
    return claimInstance(folder, () => 'running');
  };
  const [first, second, again] = [await claim('a'), await claim('b'), await claim('a')];
  for (const server of [first, second]) typeof server === 'object' && server.close();
  await rm(parent, { recursive: true });
  expect([typeof first, typeof second, again]).toEqual(['object', 'object', 'running']);
});
