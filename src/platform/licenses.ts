/** Beside the page. The build writes it. */
export const LICENSES_FILE = 'licenses.json';

/** The terms on which QOR uses the work of others. */
export interface License {
  readonly name: string;
  /** Such as "MIT". */
  readonly kind: string;
  readonly text: string;
}
