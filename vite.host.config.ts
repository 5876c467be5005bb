import { defineConfig } from 'vite';

/** The host process and what runs on its worker threads. */
export default defineConfig({
  publicDir: false,
  // Node.js takes longer to find their many files than to read them in one. The others are compiled, or optional.
  ssr: { noExternal: ['ws', 'capnweb'], external: ['bufferutil', 'utf-8-validate'] },
  // capnweb compares what it sends with these, which never cross the bridge. At the first look at one of them Node.js
  // loads its whole `fetch`, while the page waits.
  define: { 'Headers.prototype': 'undefined', 'Request.prototype': 'undefined', 'Response.prototype': 'undefined' },
  build: {
    ssr: true,
    outDir: 'dist/host',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: {
      input: {
        main: 'host/main.ts',
        'job-thread': 'host/jobs/job-thread.ts',
        'audio-process': 'host/audio-engine/engine-process.ts',
        'keyring-process': 'host/storage/keyring-process.ts',
      },
      output: { entryFileNames: '[name].js' },
    },
  },
});
