import { existsSync, rmSync, symlinkSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { nameFor, substitutePath } from '../storage/own-temporary-folder';
import { patientRename } from '../storage/patient-rename';
import { writeWhole } from '../storage/write-whole';
import { browserName, snapOf, wasAlwaysTaken } from './find-browser';

/** Of the many values that a Chromium keeps. */
interface Preferences {
  readonly autofill?: object;
  readonly browser?: { readonly app_window_placement?: Placements };
}

interface Placements {
  readonly [name: string]: Placements | undefined;
}

/** Wide enough for everything that QOR can show. On a smaller screen, Chromium fits it in. */
const FIRST_PLACEMENT = {
  left: 40,
  top: 40,
  right: 1640,
  bottom: 940,
  maximized: false,
  work_area_left: 0,
  work_area_top: 0,
  work_area_right: 1920,
  work_area_bottom: 1080,
};

/** For QOR's own window. No browser can read the profile of another, but earlier versions had one for all. */
export async function windowProfileFolder(dataFolder: string, browser: string): Promise<string> {
  const folder = profileFolder(join(dataFolder, `window-${browserName(browser)}`), browser);
  if (!existsSync(folder) && wasAlwaysTaken(browser)) {
    // There may be none. At worst the window forgets its size.
    await patientRename(profileFolder(join(dataFolder, 'window'), browser), folder).catch(() => {});
  }
  return folder;
}

/**
 * Where the browser can have a profile that belongs into a folder. Browsers lock it with a link, and where there can be
 * none, as on many memory sticks, it lies elsewhere. So it does for a confined browser: in that one's own folder, which
 * is below the account's home, whatever HOME says.
 */
export function profileFolder(folder: string, browser: string): string {
  const snap = snapOf(browser);
  if (snap) return join(userInfo().homedir, 'snap', snap, 'common', `qor-${nameFor(folder)}`);
  // There they lock it in another way, and links take an administrator.
  if (process.platform === 'win32') return folder;
  const link = `${folder}.link`;
  try {
    rmSync(link, { force: true });
    symlinkSync(folder, link);
    rmSync(link);
    return folder;
  } catch {
    return substitutePath(folder);
  }
}

/**
 * Writes what a browser reads as it starts: that it offers to keep, to fill in and to translate nothing, and where the
 * window of the app at an address opens.
 */
export async function prepareProfile(profileFolder: string, appAddress?: string): Promise<void> {
  const folder = join(profileFolder, 'Default');
  const path = join(folder, 'Preferences');
  const preferences = await readPreferences(path);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeWhole(
    path,
    JSON.stringify({
      ...preferences,
      credentials_enable_service: false,
      credentials_enable_autosignin: false,
      autofill: { ...preferences.autofill, profile_enabled: false, credit_card_enabled: false },
      translate: { enabled: false },
      ...(appAddress && { browser: withPlacement(preferences.browser, new URL(appAddress)) }),
    }),
  );
}

/** From a damaged file, the browser would begin anew too. */
async function readPreferences(path: string): Promise<Preferences> {
  try {
    return JSON.parse(await readFile(path, 'utf8'));
  } catch {
    return {};
  }
}

/**
 * Chromium looks for the placement of an app's window under the app's name. When it stores one, it takes the dots in
 * that name for steps of a path.
 */
function withPlacement(browser: Preferences['browser'], { hostname, pathname }: URL): object {
  const name = `${hostname}_${pathname}`;
  const placements = browser?.app_window_placement;
  const opened = placements?.[name];
  const left = name.split('.').reduce((step, part) => step?.[part], placements);
  // Without the former, the latter is where a browser has put the window by itself, and that is narrow.
  return { ...browser, app_window_placement: { [name]: opened ? (left ?? opened) : FIRST_PLACEMENT } };
}
