import type { DownloadJobs } from '../../platform/download-jobs';
import type { RunningJob, Workers } from '../../platform/workers';

export interface DownloadJob<Result> extends RunningJob {
  result(): Promise<Result>;
}

export async function startDownloadJob<Name extends keyof DownloadJobs>(
  workers: Workers,
  name: Name,
  parameters: DownloadJobs[Name]['parameters'],
  onMessage: (message: DownloadJobs[Name]['message']) => void = () => {},
): Promise<DownloadJob<DownloadJobs[Name]['result']>> {
  // The casts are safe, because the host implements the same `DownloadJobs` type.
  const job = await workers.run(name, parameters, (message) => onMessage(message as DownloadJobs[Name]['message']));
  return job as DownloadJob<DownloadJobs[Name]['result']>;
}

export async function runDownloadJob<Name extends keyof DownloadJobs>(
  ...wish: Parameters<typeof startDownloadJob<Name>>
): Promise<DownloadJobs[Name]['result']> {
  using job = await startDownloadJob(...wish);
  return await job.result();
}
