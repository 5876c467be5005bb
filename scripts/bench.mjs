// npm run bench [-- NAME …]: runs the benchmarks. Some also measure a minimal implementation, for comparison.
import { buildTool, ensureBuild, ensurePackages, run } from './setup.mjs';
import { ensureSystemPackages } from './system-packages.mjs';

await ensurePackages();
await ensureSystemPackages('chromium', 'ffmpeg', 'libmpv2');
ensureBuild();
buildTool('e2e/tools/host.ts', 'e2e');
buildTool('bench/main.ts', 'bench');
run(process.execPath, ['--expose-gc', 'dist/bench/main.js', ...process.argv.slice(2)]);
