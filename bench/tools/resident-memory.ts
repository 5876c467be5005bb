import { execFileSync } from 'node:child_process';

/** What these processes hold together, in words. */
export function residentMemory(processIds: readonly (number | undefined)[]): string {
  const kibibytes = execFileSync('ps', ['-o', 'rss=', '-p', processIds.join()], { encoding: 'utf8' }).split('\n');
  return `${(kibibytes.reduce((sum, line) => sum + Number(line), 0) / 1024).toFixed(0)} MiB`;
}
