import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { packageLicenses } from './scripts/package-licenses.ts';

/**
 * The first screen comes in a few pieces, which the browser reads side by side. Each takes what it imports and no
 * earlier one has. Else it is cut up by which pages share what, and small pieces compress badly.
 */
const firstScreen = [
  { name: 'start', tags: ['$initial' as const] },
  { name: 'react', test: /node_modules[\\/]react-dom[\\/]/ },
  { name: 'player', test: /src[\\/]providers[\\/]audio[\\/]audio-controller\.ts$/ },
  { name: 'views', test: /src[\\/]views\.tsx$/ },
];

/** The browser asks for all pieces at once, not only when the first has run. */
const preloadFirstScreen: Plugin = {
  name: 'preload-first-screen',
  transformIndexHtml: (_, { bundle = {} }) =>
    Object.values(bundle)
      .filter((file) => file.type === 'chunk' && firstScreen.some(({ name }) => name === file.name))
      .map(({ fileName }) => ({
        tag: 'link',
        attrs: { rel: 'modulepreload', href: `/${fileName}` },
        injectTo: 'head',
      })),
};

/** The page. The tools of those who work on QOR are built with it too, for Node.js. */
export default defineConfig(({ isSsrBuild: isTool }) => ({
  plugins: [react(), !isTool && packageLicenses(), preloadFirstScreen],
  build: {
    outDir: 'dist/page',
    emptyOutDir: true,
    target: 'chrome111',
    // It comes from this machine, not over a line.
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      output: {
        // People read the log's stack traces. The names of functions too would cost a start 14 kB more.
        minify: { mangle: { keepNames: { class: true, function: false } } },
        codeSplitting: isTool || { groups: firstScreen },
      },
      // It doesn't say itself that what nobody uses of it can be left out.
      treeshake: { moduleSideEffects: [{ test: /material-color-utilities/, sideEffects: false }] },
    },
  },
}));
