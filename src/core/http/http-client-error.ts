import type { HttpFailureKind, HttpTextResponse } from '../../platform/http';

/** A request that got no answer, or one whose status is no success ("status"). */
export class HttpClientError extends Error {
  override readonly name = 'HttpClientError';
  readonly kind: HttpFailureKind | 'status';
  // Out of sight, so that whoever prints the error prints no cookies with it.
  readonly #answer: HttpTextResponse | null;

  constructor(kind: HttpFailureKind | 'status', message: string, answer: HttpTextResponse | null = null) {
    super(message);
    this.kind = kind;
    this.#answer = answer;
  }

  /** What the server said, for the kind "status". */
  get answer(): HttpTextResponse | null {
    return this.#answer;
  }

  get status(): number | null {
    return this.#answer?.status ?? null;
  }
}
