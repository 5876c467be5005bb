export interface DownloadProgress {
  /** 0 to 1. */
  readonly progress: number;
  readonly downloadedBytes: number;
  readonly totalBytes: number | null;
}

export interface DownloadProgressEvent extends DownloadProgress {
  readonly taskId: number;
}

export interface DownloadCompletionEvent {
  readonly taskId: number;
  readonly playlistId: number | null;
  /** The audio file. */
  readonly savePath: string;
}

export interface DownloadFailureEvent {
  /** The track's title. */
  readonly title: string;
}
