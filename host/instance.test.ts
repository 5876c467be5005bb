import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { claimInstance, type Instance } from './instance';

let parent: string;

beforeEach(async () => {
  parent = await mkdtemp(join(tmpdir(), 'qor-instance-'));
});

afterEach(() => rm(parent, { recursive: true }));

it('tells two data folders apart, however long their common beginning', async () => {
  const claim = async (name: string) => {
    const folder = join(parent, '音乐'.repeat(20), name);
    await mkdir(folder, { recursive: true });
    return claimInstance(folder, () => 'running');
  };
  const [first, second, again] = [await claim('a'), await claim('b'), await claim('a')];
  for (const instance of [first, second]) if (typeof instance === 'object') instance.close();
  expect([typeof first, typeof second, again]).toEqual(['object', 'object', 'running']);
});

it('lets in who came while the one before was ending', async () => {
  const first = (await claimInstance(parent, () => null)) as Instance;
  const next = claimInstance(parent, () => 'running');
  expect(await Promise.race([next, new Promise((resolve) => setTimeout(resolve, 50, 'waits'))])).toBe('waits');
  first.close();
  const second = (await next) as Instance;
  expect(await claimInstance(parent, () => null)).toBe('running');
  second.close();
});
