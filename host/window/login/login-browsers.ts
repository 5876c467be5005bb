import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { LoginWindowFailure } from '../../../src/platform/login-windows';
import type { Outgoing } from '../../network/outgoing';
import type { Warn } from '../../system/warnings';
import { findBrowser } from '../find-browser';
import { prepareProfile, profileFolder } from '../profile';
import { ANSWERS_WITHIN_MS, SteeredBrowser } from '../steered-browser';
import { divertRequests } from './divert-requests';
import { LoginPage } from './login-page';

const FLAGS = [
  '--no-startup-window',
  // Newer browsers may bind a login at Google to a key that goes with their profile, which doesn't outlast the window.
  // A browser heeds only the last flag of this name.
  '--disable-features=DeviceBoundSessions,EnableBoundSessionCredentials',
];

export interface LoginBrowser {
  readonly page: LoginPage;
  readonly ended: Promise<void>;
  /** Returns when its profile has gone too. */
  close(): Promise<void>;
}

/** Starts a browser for each login, with a profile that lasts no longer than it does. */
export class LoginBrowsers {
  readonly #profilesFolder: string;
  /** Null when the browsers go to the internet by themselves. */
  readonly #diversion: Outgoing | null;
  readonly #warn: Warn;
  readonly #swept: Promise<void>;
  readonly #closers = new Set<() => Promise<void>>();

  constructor(profilesFolder: string, diversion: Outgoing | null, warn: Warn) {
    this.#profilesFolder = profilesFolder;
    this.#diversion = diversion;
    this.#warn = warn;
    const program = findBrowser();
    // Left by a host that was killed.
    this.#swept = this.#remove(program ? profileFolder(profilesFolder, program) : profilesFolder);
  }

  async open(): Promise<LoginBrowser> {
    const program = findBrowser();
    if (!program) throw loginWindowFailure('noBrowser', 'No Chromium, Chrome, Edge or Brave was found');
    const { browser, close } = this.#start(program, await this.#newProfile(program));
    const late = setTimeout(close, ANSWERS_WITHIN_MS);
    try {
      if (this.#diversion) await divertRequests(browser, this.#diversion);
      return { page: await LoginPage.open(browser), ended: browser.ended, close };
    } catch (error) {
      await close();
      throw loginWindowFailure('notOpened', `${program} can't open a window here (${error})`);
    } finally {
      clearTimeout(late);
    }
  }

  async closeAll(): Promise<void> {
    await Promise.all([...this.#closers].map((close) => close()));
  }

  async #newProfile(program: string): Promise<string> {
    await this.#swept;
    const folder = profileFolder(this.#profilesFolder, program);
    await mkdir(folder, { recursive: true });
    const profile = await mkdtemp(join(folder, 'profile-'));
    await prepareProfile(profile);
    return profile;
  }

  #start(program: string, profile: string) {
    const browser = new SteeredBrowser(program, profile, FLAGS);
    const gone = browser.ended.then(async () => {
      await this.#remove(profile);
      this.#closers.delete(close);
    });
    const close = () => browser.close().then(() => gone);
    this.#closers.add(close);
    return { browser, close };
  }

  async #remove(folder: string): Promise<void> {
    // The helpers of a browser write for a moment after it has ended.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch((error) =>
      this.#warn(`A login window's profile is not deleted: ${error}`),
    );
  }
}

function loginWindowFailure(kind: LoginWindowFailure['kind'], message: string): LoginWindowFailure {
  return Object.assign(new Error(message), { failure: 'loginWindow' as const, kind });
}
