import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { chmod, copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { writeTree } from '../testing/file-tree';

const PACKAGES = { packages: { '': {}, 'node_modules/react': { version: '19.3.1' } } };
let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'qor-setup-'));
});

afterEach(() => rm(folder, { recursive: true }));

/** Prepares a project whose npm is this script. */
async function startSetup(project: string, npm: string) {
  await writeTree(project, { 'package-lock.json': PACKAGES, 'bin/npm': `#!/bin/sh\n${npm}`, 'scripts/setup.mjs': '' });
  await chmod(join(project, 'bin/npm'), 0o755);
  await copyFile('scripts/setup.mjs', join(project, 'scripts/setup.mjs'));
  return spawn(process.execPath, ['--eval', `import('./scripts/setup.mjs').then((setup) => setup.ensurePackages())`], {
    cwd: project,
    env: { ...process.env, PATH: join(project, 'bin') + delimiter + process.env.PATH },
  });
}

it.each(['#', '?'])(
  'says that QOR can not be built in a folder with "%s", before it installs anything',
  async (mark) => {
    const setup = await startSetup(join(folder, `Music ${mark}1`), 'touch asked');
    expect(await text(setup.stderr)).toMatch(/^QOR can't be built in .*rename the folder.*\n$/);
    expect(existsSync(join(folder, `Music ${mark}1`, 'asked'))).toBe(false);
  },
);
