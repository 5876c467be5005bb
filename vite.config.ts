import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { packageLicenses } from './scripts/package-licenses.ts';

/** The page. */
export default defineConfig({
  plugins: [react(), packageLicenses()],
  build: {
    outDir: 'dist/page',
    emptyOutDir: true,
    target: 'chrome111',
    // It comes from this machine, not over a line.
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      // People read the log's stack traces. The names of functions too would cost a start 14 kB more.
      output: { minify: { mangle: { keepNames: { class: true, function: false } } } },
      // It doesn't say itself that what nobody uses of it can be left out.
      treeshake: { moduleSideEffects: [{ test: /material-color-utilities/, sideEffects: false }] },
    },
  },
});
