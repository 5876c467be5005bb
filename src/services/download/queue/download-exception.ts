import { classifyHttpError, isHttpError } from '../../../core/errors/classify-http-error';
import { isSourceFailure } from '../../../core/errors/source-failure';

/** Why a download failed, where no other error says it. The failed task keeps its text, which `failureText` words. */
export class DownloadException extends Error {
  override readonly name = 'Exception';
}

/** The server gave no answer, or not the whole of it. */
export class DisconnectedException extends DownloadException {}

/** The server has the file, but keeps it from QOR. */
export class ForbiddenException extends DownloadException {}

/** Whether a lost network may be all that is wrong. */
export function mayBeLostNetwork(error: unknown): boolean {
  if (error instanceof DisconnectedException) return true;
  const { kind } = isSourceFailure(error) ? error : isHttpError(error) ? classifyHttpError(error) : { kind: null };
  return kind === 'network' || kind === 'timeout';
}
