/** Something that goes on until it is disposed. The host disposes what a vanished page still held. */
export interface Subscription {
  [Symbol.dispose](): void;
}
