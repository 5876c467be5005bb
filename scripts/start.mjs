// npm start: prepares what is missing and opens QOR.
import { ensureBuild, ensurePackages } from './setup.mjs';

ensurePackages();
ensureBuild();
await import('../dist/host/main.js');
