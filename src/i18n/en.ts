import * as accounts from './en/accounts';
import * as common from './en/common';
import * as developer from './en/developer';
import * as discovery from './en/discovery';
import * as downloads from './en/downloads';
import * as library from './en/library';
import * as playback from './en/playback';
import * as radio from './en/radio';
import * as settings from './en/settings';
import * as updates from './en/updates';
import * as userGuide from './en/user-guide';
import * as window from './en/window';
import type { Texts } from './zh-cn';

export const texts: Texts = {
  ...common,
  ...playback,
  ...library,
  ...discovery,
  ...accounts,
  ...radio,
  ...downloads,
  ...settings,
  ...updates,
  ...developer,
  ...userGuide,
  ...window,
};
