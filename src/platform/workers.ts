import type { Subscription } from './subscription';

/** What a job may be given and may report: plain values that are copied. */
export type JobValue = unknown;

export interface RunningJob extends Subscription {
  /** Resolves with the job's result; fails with its error, or with the code "ended" after `kill`. */
  result(): Promise<JobValue>;
  /** Passed to the job, which decides when to stop. */
  cancel(): Promise<void>;
  /** Ends the thread at once. */
  kill(): Promise<void>;
}

/** Work that would make the page or the host stutter. Disposing a job kills it. */
export interface Workers {
  run(job: string, parameters: JobValue, onMessage: (message: JobValue) => void): Promise<RunningJob>;
}
