const KIB = 1024;
const MIB = KIB * KIB;

export class CacheStats {
  readonly fileCount: number;
  readonly totalBytes: number;

  constructor(files: readonly { readonly size: number }[]) {
    this.fileCount = files.length;
    this.totalBytes = files.reduce((total, { size }) => total + size, 0);
  }

  get formattedSize(): string {
    const bytes = this.totalBytes;
    if (bytes < KIB) return `${bytes} B`;
    return bytes < MIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / MIB).toFixed(2)} MB`;
  }
}
