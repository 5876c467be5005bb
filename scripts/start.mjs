// npm start: prepares what is missing and opens QOR.
import { ensureBuild, ensurePackages } from './setup.mjs';

await ensurePackages();
ensureBuild();
await import('../dist/host/main.js');
