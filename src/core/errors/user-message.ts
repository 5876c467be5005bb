import { t } from '../../i18n/texts';
import { isDatabaseFailure } from '../../platform/database';
import type { Logger } from '../logging/logger';
import { classifyHttpError, isHttpError } from './classify-http-error';
import { isSourceFailure, type SourceFailure } from './source-failure';

/** What sources say when a service gives no better words; the localised text of the kind says as much. */
const genericSourceMessages: ReadonlySet<string> = new Set([
  'VIP song, payment required',
  'No playback rights due to copyright or region restrictions',
  'Login required',
  'Playback permission denied',
  'No stream URL available',
  'Video unavailable',
  'Access forbidden (HTTP 403)',
  'Resource not found (HTTP 404)',
]);

/** A failure that brings the words for the person with it, in the language of the moment. */
export interface WordedFailure extends Error {
  readonly userMessage: string;
}

/** Logs the failure and gives the text that the person is shown for it. */
export function failureMessage(log: Logger, message: string, error: unknown): string {
  log.error(message, error);
  return userMessageFor(error);
}

/** One short text for whatever was thrown, in the language of the moment. */
export function userMessageFor(error: unknown): string {
  if (isSourceFailure(error)) return sourceErrorReason(error);
  if (isHttpError(error)) return classifyHttpError(error).message;
  if (!(error instanceof Error)) return t.error.unknownError;
  if (isWordedFailure(error)) return error.userMessage;
  if (isDatabaseFailure(error)) return libraryFailureReason(error) ?? t.error.unknownError;
  if (error.name === 'TimeoutError') return t.error.connectionTimeout;
  if (error instanceof SyntaxError || error.name === 'ValiError') return t.error.dataFormatError;
  const code = 'code' in error ? error.code : null;
  if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') return t.error.noPermission;
  if (code === 'ENOSPC' || code === 'EDQUOT') return t.error.diskFull;
  if (code === 'ENOTDIR') return t.error.notAFolder;
  return t.error.unknownError;
}

function isWordedFailure(error: Error): error is WordedFailure {
  return 'userMessage' in error;
}

/** Why the library's file can't be used; null where QOR has no words for it. */
export function libraryFailureReason(error: unknown): string | null {
  if (!isDatabaseFailure(error)) return null;
  const reasons: Readonly<Record<string, string>> = {
    locked: t.window.libraryLocked,
    damaged: t.window.libraryDamaged,
    full: t.window.diskFull,
    'read-only': t.window.folderReadOnly,
    blocked: t.window.sqliteBlocked,
    'blocked-by-windows': t.window.sqliteBlockedByWindows,
  };
  return reasons[error.code] ?? null;
}

export function sourceErrorReason(failure: SourceFailure): string {
  return specificMessage(failure) ?? messageForKind(failure);
}

/** Whether `userMessageFor` would speak of a song that is missing or refused, for want of better words. */
export function isToldOfSong(error: unknown): boolean {
  if (!isSourceFailure(error) || specificMessage(error) !== null) return false;
  return !['network', 'timeout', 'rateLimited', 'unknown'].includes(error.kind);
}

/** Whether the service says that it has the song no more. One that is overloaded says so in words of its own. */
export function isSongGone(error: unknown): boolean {
  return isToldOfSong(error) && isSourceFailure(error) && error.kind === 'unavailable';
}

/** The service's own words, when they say more than the kind does. */
function specificMessage({ code, message }: SourceFailure): string | null {
  const text = message.trim();
  const isBareCode = text === code || /^-?\d+$/.test(text);
  return text === '' || isBareCode || genericSourceMessages.has(text) ? null : text;
}

function messageForKind({ kind, message, sourceType }: SourceFailure): string {
  switch (kind) {
    case 'network':
      return t.audio.sourceErrorNetwork;
    case 'timeout':
      return t.audio.sourceErrorTimeout;
    case 'rateLimited':
      return message.trim() === '' ? t.error.rateLimited : message;
    case 'unavailable':
      return t.audio.sourceErrorUnavailable;
    case 'permissionDenied':
      return sourceType === 'bilibili'
        ? t.audio.sourceErrorBilibiliPermissionDenied
        : t.audio.sourceErrorPermissionDenied;
    case 'loginRequired':
      return t.audio.sourceErrorLoginRequired;
    case 'geoRestricted':
      return t.audio.sourceErrorGeoRestricted;
    case 'vipRequired':
      return t.audio.sourceErrorVipRequired;
    case 'unknown':
      return message.trim() === '' ? t.error.unknownError : message;
  }
}
