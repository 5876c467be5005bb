/** A checksum list or a downloaded installer failed a check. */
export class UpdateIntegrityException extends Error {
  override readonly name = 'UpdateIntegrityException';
}
