import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { packageLicenses } from './scripts/package-licenses.ts';

/** The page. The tools of those who work on QOR are built with it too, for Node.js. */
export default defineConfig(({ isSsrBuild: isTool }) => ({
  plugins: [react(), !isTool && packageLicenses()],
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
        // In one piece. Else it is cut up by which pages share what, and small pieces compress badly.
        codeSplitting: isTool || { groups: [{ name: 'start', tags: ['$initial'] }] },
      },
      // It doesn't say itself that what nobody uses of it can be left out.
      treeshake: { moduleSideEffects: [{ test: /material-color-utilities/, sideEffects: false }] },
    },
  },
}));
