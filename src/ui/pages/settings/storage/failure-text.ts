import type { Texts } from '../../../../i18n/zh-cn';

const PREFIX = 'Exception: ';

/** User-facing reason why a download failed. Messages without `PREFIX` are already user-facing. */
export function failureText({ error, settings }: Texts, errorMessage: string): string {
  if (!errorMessage.startsWith(PREFIX)) return errorMessage;
  const reason = errorMessage.slice(PREFIX.length).replace(/^Download failed: /, '');
  const code = /^HTTP (\d+)$/.exec(reason)?.[1];
  if (code) return Number(code) >= 500 ? error.serverError({ code }) : error.requestFailed({ code });

  const texts = settings.downloadManager;
  const wordings: [RegExp, string][] = [
    [/^Download destination already exists/, texts.fileExists],
    [/^Track not found/, texts.trackLoadFailed],
    [/^only an HLS stream/, texts.notDownloadable],
    [/^{"type":"network"/, error.networkError],
    [/^{"type":"filesystem".*\b(?:ENOSPC|EDQUOT)\b/, error.diskFull],
    [/^{"type":"filesystem"|^Downloaded file not found/, texts.writeFailed],
    [/^{"type":"http"|^Too many redirects|^Redirect without/, error.networkRequestFailed],
  ];
  return wordings.find(([pattern]) => pattern.test(reason))?.[1] ?? error.unknownError;
}
