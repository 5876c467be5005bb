import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** The page. */
export default defineConfig({
  plugins: [react()],
  build: { outDir: 'dist/page', emptyOutDir: true, target: 'chrome111' },
});
