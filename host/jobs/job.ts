/** What a job can do while it runs on its own thread. */
export interface JobContext {
  readonly signal: AbortSignal;
  report(message: unknown): void;
}

export type Job = (parameters: unknown, context: JobContext) => Promise<unknown>;
