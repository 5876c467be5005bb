import type { Timer } from '../../../platform/clock';
import type { TransferParameters, TransferProgress, TransferResult } from '../../../platform/download-jobs';
import type { Platform } from '../../../platform/platform';
import { startDownloadJob } from '../download-job';

const STOP_TIMEOUT_MS = 2000;

/**
 * Has a thread of the host fetch the audio. When this ends, also after a stop, nothing writes to the file any more. A
 * rest stops it too, but with all the time that the disk needs.
 */
export async function runTransfer(
  { workers, clock }: Platform,
  parameters: TransferParameters,
  signal: AbortSignal,
  rest: AbortSignal,
  onProgress: (progress: TransferProgress) => void,
): Promise<TransferResult> {
  using job = await startDownloadJob(workers, 'transferDownload', parameters, onProgress);
  let killTimer: Timer | undefined;
  // They fail only when the host has gone, which the result tells.
  const cancel = () => void job.cancel().catch(() => {});
  const stop = () => {
    killTimer = clock.after(STOP_TIMEOUT_MS, () => job.kill().catch(() => {}));
    cancel();
  };
  if (rest.aborted) cancel();
  rest.addEventListener('abort', cancel);
  if (signal.aborted) stop();
  signal.addEventListener('abort', stop);
  try {
    return await job.result();
  } finally {
    signal.removeEventListener('abort', stop);
    killTimer?.cancel();
  }
}
