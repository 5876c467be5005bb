import { HttpClientError } from '../../core/http/http-client-error';
import type { Logger } from '../../core/logging/logger';
import type { Account } from '../../data/models/account';
import type { AccountUpdate } from '../../data/repositories/account-repository';
import type { RequestHeaders } from '../../data/sources/capabilities';
import { isSecureStorageFailure } from '../../platform/secrets';
import { contentEquals } from '../../state/content-equals';
import { EventStream, type Stream } from '../../state/stream';
import { UnexpectedAnswerError } from './read-json';
import type { StoredLogin } from './stored-login';

/** "invalid" is certain: nothing is stored, or the service says that the login is over. All doubt is an "error". */
export type AccountCheckResult =
  { readonly status: 'valid'; readonly isVip: boolean } | { readonly status: 'invalid' | 'error' };

/** What a service says of some credentials. */
export type AccountAnswer =
  | { readonly status: 'valid'; readonly user: AccountUpdate & { readonly isVip: boolean } }
  | { readonly status: 'invalid' | 'error' };

/** The login to one service. */
export abstract class AccountService<Credentials = unknown> {
  protected readonly login: StoredLogin<Credentials>;
  protected readonly log: Logger;
  readonly #refusals = new EventStream<void>();

  constructor(login: StoredLogin<Credentials>, log: Logger) {
    this.login = login;
    this.log = log;
  }

  get platform(): string {
    return this.login.platform;
  }

  /** Changes with the credentials, so that what was learned of older ones can be told apart. */
  get revision(): number {
    return this.login.revision;
  }

  /** Tells of each request that the service has refused as it does to visitors. The login may have ended. */
  get refusals(): Stream<void> {
    return this.#refusals;
  }

  /** For whoever sends requests with the login. */
  noteRefusal(): void {
    this.#refusals.emit();
  }

  /** As the account's record has it; neither the credentials nor the service are asked. */
  async isLoggedIn(): Promise<boolean> {
    return (await this.getCurrentAccount())?.isLoggedIn ?? false;
  }

  getCurrentAccount(): Promise<Account | null> {
    return this.login.account();
  }

  /** What the service says of the stored login. Notes nothing, and fails when it can't be asked. */
  async askAboutLogin(): Promise<AccountAnswer> {
    const credentials = await this.login.load();
    return credentials ? this.askAbout(credentials) : { status: 'invalid' };
  }

  /** Asks the service and notes what it says of the person. Never logs out. */
  async checkAccountStatus(): Promise<AccountCheckResult> {
    const { revision } = this;
    try {
      const answer = await this.askAboutLogin();
      if (answer.status !== 'valid') return answer;
      const account = await this.getCurrentAccount();
      // A record that is written has the next song asked for anew.
      const isKnown = contentEquals({ ...account }, { ...account, ...answer.user });
      if (!isKnown && revision === this.revision) await this.login.describe(answer.user);
      return { status: 'valid', isVip: answer.user.isVip };
    } catch (error) {
      if (!isPassingTrouble(error)) throw error;
      this.log.warning(`The login could not be checked: ${error}`);
      return { status: 'error' };
    }
  }

  /** Stores nothing before the service has accepted the credentials, so a failure leaves an earlier login as it is. */
  async loginWithCookiesAndValidate(credentials: Credentials): Promise<boolean> {
    const { serviceName } = this.login;
    const answer = await this.askAbout(credentials).catch((error: unknown) => {
      this.log.error(`Failed to fetch ${serviceName} user info`, error);
      return null;
    });
    if (answer?.status !== 'valid') {
      this.log.warning(`${serviceName} login validation failed`);
      return false;
    }
    const { userId } = answer.user;
    await this.login.begin(this.withUser(credentials, answer.user), answer.user);
    this.log.info(`${serviceName} login successful${userId ? `, userId: ${userId}` : ''}`);
    return true;
  }

  logout(): Promise<void> {
    return this.login.end();
  }

  /** What a request to the service's API needs to be the person's; null without a login. */
  abstract getAuthHeaders(): Promise<RequestHeaders | null>;

  protected abstract askAbout(credentials: Credentials): Promise<AccountAnswer>;

  /** For credentials that keep something of what the service has said of the person. */
  protected withUser(credentials: Credentials, _user: AccountUpdate): Credentials {
    return credentials;
  }
}

function isPassingTrouble(error: unknown): boolean {
  return error instanceof HttpClientError || error instanceof UnexpectedAnswerError || isSecureStorageFailure(error);
}
