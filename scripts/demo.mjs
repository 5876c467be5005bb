// npm run demo: opens QOR with made-up songs and simulated online services.
import { buildTool, ensureBuild, ensurePackages } from './setup.mjs';
import { ensureSystemPackages } from './system-packages.mjs';

await ensurePackages();
await ensureSystemPackages('ffmpeg', 'fonts-wqy-microhei');
ensureBuild();
buildTool('stand-in/demo/main.ts', 'demo');
await import('../dist/demo/main.js');
