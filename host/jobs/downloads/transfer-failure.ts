import { isHttpFailure } from '../../../src/platform/http';
import { PieceRefusedError } from '../../network/media/fetch-media';
import { asHttpFailure } from '../../network/outgoing';

/** The server answers, but not with the file. */
export class RefusalError extends Error {}

/** The server's answer is against the rules. */
export class ProtocolError extends Error {}

/** The text that the failed task keeps. */
export function describeFailure(error: unknown): string {
  if (error instanceof RefusalError) return error.message;
  if (error instanceof PieceRefusedError) return `HTTP ${error.status}`;
  return JSON.stringify(classify(error));
}

function classify(error: unknown): { type: 'network' | 'http' | 'filesystem' | 'unknown'; message: string } {
  if (error instanceof ProtocolError) return { type: 'http', message: error.message };
  if (isHttpFailure(error)) return { type: 'network', message: error.message };
  const { code = '', syscall = '', message } = error as NodeJS.ErrnoException;
  if (['open', 'write', 'fsync', 'close'].includes(syscall)) return { type: 'filesystem', message };
  if (/^E[A-Z]+$/.test(code)) return { type: 'network', message: asHttpFailure(error).message };
  return { type: 'unknown', message: String(error) };
}
