import type { DownloadProgress } from '../../../../services/download/queue/download-events';

const KIBIBYTE = 1024;
const MEBIBYTE = 1024 * KIBIBYTE;

export function progressText({ progress, downloadedBytes, totalBytes }: DownloadProgress): string {
  const percentage = `${(progress * 100).toFixed(1)}%`;
  return totalBytes ? `${formatBytes(downloadedBytes)} / ${formatBytes(totalBytes)} (${percentage})` : percentage;
}

function formatBytes(bytes: number): string {
  if (bytes < KIBIBYTE) return `${bytes} B`;
  return bytes < MEBIBYTE ? `${(bytes / KIBIBYTE).toFixed(1)} KB` : `${(bytes / MEBIBYTE).toFixed(1)} MB`;
}
