import { spawnSync } from 'node:child_process';
import { run } from './setup.mjs';

/** What the tests and the demonstration use of the system, by command or library and Debian package. */
const NEEDED = {
  chromium: 'chromium',
  ffmpeg: 'ffmpeg',
  ...(process.platform === 'linux' && { 'libmpv.so.2': 'libmpv2' }),
};

/** Installs it where that is possible without asking, else names the one command to run. */
export function ensureSystemPackages() {
  const missing = Object.keys(NEEDED).filter((name) => !isInstalled(name));
  if (missing.length === 0) return;
  const packages = missing.map((name) => NEEDED[name]);
  if (!isInstalled('apt-get') || process.getuid?.() !== 0) {
    const prefix = isInstalled('apt-get') ? 'sudo apt-get install' : 'Install with your system’s package manager:';
    console.error(`Missing: ${missing.join(', ')}. ${prefix} ${packages.join(' ')}`);
    process.exit(1);
  }
  console.log(`Installing ${packages.join(', ')} …`);
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], quiet);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], quiet);
}

function isInstalled(name) {
  if (name.includes('.so')) return spawnSync('/sbin/ldconfig', ['-p'], { encoding: 'utf8' }).stdout?.includes(name);
  return spawnSync(name, ['-version'], { stdio: 'ignore' }).error === undefined;
}
