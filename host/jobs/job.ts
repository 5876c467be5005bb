import type { Outgoing } from '../network/outgoing';
import type { FolderAccess } from '../storage/folder-access';

/** What a thread is told of its host, to reach files and network under the same rules. */
export interface JobSurroundings {
  readonly dataFolder: string;
  /** The stand-in's addresses, when it plays the internet. */
  readonly diversion: readonly string[] | undefined;
}

/** What a job can do while it runs on its own thread. */
export interface JobContext<Message = never> {
  readonly signal: AbortSignal;
  /** Every path that the page gave passes it. */
  readonly access: FolderAccess;
  readonly outgoing: Outgoing;
  report(message: Message): void;
}

export type Job = (parameters: never, context: JobContext<unknown>) => Promise<unknown>;
