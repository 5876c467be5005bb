/** Why a download failed, where no other error says it. The failed task keeps its text, which `failureText` words. */
export class DownloadException extends Error {
  override readonly name = 'Exception';
}
