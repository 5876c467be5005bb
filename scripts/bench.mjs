// npm run bench [-- NAME …]: prints how long things take, beside the least that this machine needs for the same.
import { ensureBuild, ensurePackages, run, runPackage } from './setup.mjs';
import { ensureSystemPackages } from './system-packages.mjs';

ensureSystemPackages();
ensurePackages();
ensureBuild();
runPackage('vite', ['build', '--ssr', 'bench/main.ts', '--outDir', 'dist/bench', '--logLevel', 'warn']);
run(process.execPath, ['--expose-gc', 'dist/bench/main.js', ...process.argv.slice(2)]);
