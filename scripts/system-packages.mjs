import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { projectFolder, run } from './setup.mjs';

/** By Debian package: whether the system has what QOR's tests and demonstration use of it. */
const CHECKS = {
  chromium: hasBrowser,
  ffmpeg: () => isInstalled('ffmpeg'),
};

/** Installs Debian packages where that is possible without asking, else names the one command to run. */
export async function ensureSystemPackages(...packages) {
  const missing = [];
  for (const name of packages) if (!(await CHECKS[name]())) missing.push(name);
  if (missing.length === 0) return;
  const hasApt = isInstalled('apt-get');
  if (!hasApt || process.getuid?.() !== 0) {
    const command = hasApt ? 'sudo apt-get install' : 'Install with your system’s package manager:';
    console.error(`Something is missing on this system. ${command} ${missing.join(' ')}`);
    process.exit(1);
  }
  console.log(`Installing ${missing.join(', ')} …`);
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], quiet);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet);
}

/** Any browser that QOR itself would open its window with. */
async function hasBrowser() {
  const { runnerImport } = await import('vite');
  const { module } = await runnerImport(join(projectFolder, 'host', 'find-browser.ts'), { configFile: false });
  return module.findBrowser() !== null;
}

function isInstalled(command) {
  return spawnSync(command, ['-version'], { stdio: 'ignore' }).error === undefined;
}
