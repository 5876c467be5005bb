// npm run demo: opens QOR with invented songs, against a stand-in for the online services.
import { ensureBuild, ensurePackages, runPackage } from './setup.mjs';
import { ensureSystemPackages } from './system-packages.mjs';

ensureSystemPackages();
ensurePackages();
ensureBuild();
runPackage('vite', ['build', '--ssr', 'stand-in/main.ts', '--outDir', 'dist/demo', '--logLevel', 'warn']);
await import('../dist/demo/main.js');
