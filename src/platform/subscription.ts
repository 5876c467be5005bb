/** An object that stays active until it is disposed. When a page has gone, the host disposes all its objects. */
export interface Subscription {
  [Symbol.dispose](): void;
}
