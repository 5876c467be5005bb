/** For work that needs the internet and can wait for it. */
export interface Network {
  /** Looks before it answers. */
  isConnectedNow(): Promise<boolean>;
  /** Looks at once, and ends when it is there. */
  untilConnected(): Promise<void>;
}
