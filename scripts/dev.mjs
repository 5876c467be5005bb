// npm run dev: opens QOR and builds its page anew after each change. Reload the window to see it.
import { ensureBuild, ensurePackages, projectFolder } from './setup.mjs';

await ensurePackages();
ensureBuild();
const { build } = await import('vite');
// Files of the last build stay, for the window may be loading them.
const watcher = await build({ root: projectFolder, logLevel: 'warn', build: { watch: {}, emptyOutDir: false } });
watcher.on('event', ({ code }) => {
  if (code === 'END') console.log('The page is built.');
});
await import('../dist/host/main.js');
