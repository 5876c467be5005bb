import { divertTo, type RewriteUrl } from '../host/network/diversion';

export const STAND_IN_REPOSITORY = 'stand-in/qor';

/** What the host's part of QOR is given to take the stand-in for the internet. */
export interface Internet {
  /** Where the stand-in publishes a new version of QOR. */
  readonly repository: string;
  /** Where the stand-in answers for an address of the internet. Addresses of this machine stay as they are. */
  readonly rewriteUrl: RewriteUrl;
  /** Fails while the stand-in is offline. */
  lookUpHost(): Promise<string[]>;
}

export function internetAt(standInUrls: readonly string[]): Internet {
  return {
    repository: STAND_IN_REPOSITORY,
    rewriteUrl: divertTo(standInUrls),
    async lookUpHost() {
      await fetch(`${standInUrls[0]}/_requests`, { method: 'HEAD' });
      return ['127.0.0.1'];
    },
  };
}
