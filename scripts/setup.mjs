// Prepares a machine that has only Node.js: packages, then the build. Runs before any package is installed, so it
// imports nothing but Node.js itself.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

export const projectFolder = dirname(dirname(fileURLToPath(import.meta.url)));

/** Compiled packages belong to a version of Node.js. */
const ABI_STAMP = 'node_modules/.qor-node-abi';
const BUILD_STAMP = 'dist/.built-from';
const BUILT_FROM = [
  'src',
  'host',
  'public',
  'index.html',
  'package.json',
  'package-lock.json',
  'scripts/package-licenses.ts',
  'vite.config.ts',
  'vite.host.config.ts',
];

/** Installs the packages of the lock file unless they are there. */
export function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`QOR needs Node.js 20.19 or newer. This is ${process.versions.node}.`);
    process.exit(1);
  }
  if (arePackagesInstalled() && read(ABI_STAMP) === process.versions.modules) return;
  console.log('Installing packages. The first time this takes a minute or two …');
  installPackages();
  writeFileSync(join(projectFolder, ABI_STAMP), process.versions.modules);
}

function installPackages() {
  const { status, error, stderr } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: projectFolder,
    stdio: ['inherit', 'inherit', 'pipe'],
    encoding: 'utf8',
    maxBuffer: Number.POSITIVE_INFINITY,
    // npm is a batch file on Windows.
    shell: process.platform === 'win32',
  });
  if (status === 0) return;
  console.error(error ? `npm did not start: ${error.message}` : explainInstallFailure(stderr));
  process.exit(status ?? 1);
}

/** better-sqlite3 is compiled when its ready binary can't be fetched. That it lacks a tool is told on many pages. */
function explainInstallFailure(output) {
  const missing = output.includes('gyp ERR!') ? missingBuildTools(output) : [];
  if (missing.length === 0) return output;
  return `SQLite's ready binary could not be fetched from github.com, and building it needs ${missing.join(', ')}. Allow the one or install the other, then start again.`;
}

function missingBuildTools(output) {
  if (process.platform === 'win32')
    return /find (VS|Python)/.test(output) ? ["Python and Visual Studio's C++ tools"] : [];
  return ['python3', 'make', 'g++'].filter((tool) => spawnSync(tool, ['--version']).error);
}

function arePackagesInstalled() {
  const installed = JSON.parse(read('node_modules/.package-lock.json') || '{"packages":{}}').packages;
  const { '': _project, ...wanted } = JSON.parse(read('package-lock.json')).packages;
  // Optional ones may belong to another system.
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => installed[path]?.version === version || (optional && !installed[path]),
  );
}

/** Builds page and host unless nothing has changed since the last time. */
export function ensureBuild() {
  const wanted = fingerprint(BUILT_FROM);
  if (read(BUILD_STAMP) === wanted) return;
  console.log('Building QOR …');
  for (const config of ['vite.config.ts', 'vite.host.config.ts']) {
    // Whatever runs this may have another one, with which React would be built for its developers.
    runPackage('vite', ['build', '--config', config, '--logLevel', 'warn'], { NODE_ENV: 'production' });
  }
  mkdirSync(join(projectFolder, 'dist'), { recursive: true });
  writeFileSync(join(projectFolder, BUILD_STAMP), wanted);
}

/** Builds a program that only people who work on QOR run, as dist/FOLDER/ENTRY.js. */
export function buildTool(entry, folder) {
  runPackage('vite', ['build', '--ssr', entry, '--outDir', `dist/${folder}`, '--logLevel', 'error']);
}

/** Runs a program of an installed package; ends this process when it fails. */
export function runPackage(name, parameters, environment = {}) {
  const folder = join(projectFolder, 'node_modules', ...name.split('/'));
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const program = typeof bin === 'string' ? bin : Object.values(bin)[0];
  run(process.execPath, [join(folder, program), ...parameters], environment);
}

export function run(program, parameters, environment = {}) {
  const { status, error } = spawnSync(program, parameters, {
    cwd: projectFolder,
    stdio: 'inherit',
    env: { ...process.env, ...environment },
  });
  if (error) console.error(`${program} did not start: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

function read(path) {
  const file = join(projectFolder, path);
  return existsSync(file) ? readFileSync(file, 'utf8') : '';
}

/** Changes when a file comes, goes or is written. Every start waits for it. */
function fingerprint(paths) {
  const stamps = paths.flatMap((path) => stampsOf(join(projectFolder, path)));
  return createHash('sha256').update(stamps.join('\n')).digest('hex');
}

/** Tests are not built. */
function stampsOf(path) {
  if (/\.test\.tsx?$/.test(path)) return [];
  const stats = statSync(path);
  if (!stats.isDirectory()) return [`${path} ${stats.size} ${stats.mtimeMs}`];
  return readdirSync(path).flatMap((name) => stampsOf(path + sep + name));
}
