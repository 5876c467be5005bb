export type ImportStatus = 'idle' | 'parsing' | 'importing' | 'completed' | 'failed';

export interface ImportProgress {
  readonly status: ImportStatus;
  readonly current: number;
  /** 0 while it is not known. */
  readonly total: number;
  /** What is being done, in words for the person. */
  readonly currentItem: string | null;
}

export const noImportProgress: ImportProgress = { status: 'idle', current: 0, total: 0, currentItem: null };
