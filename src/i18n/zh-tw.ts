import type { Texts } from './zh-cn';
import * as accounts from './zh-tw/accounts';
import * as common from './zh-tw/common';
import * as developer from './zh-tw/developer';
import * as discovery from './zh-tw/discovery';
import * as downloads from './zh-tw/downloads';
import * as library from './zh-tw/library';
import * as playback from './zh-tw/playback';
import * as radio from './zh-tw/radio';
import * as settings from './zh-tw/settings';
import * as updates from './zh-tw/updates';
import * as userGuide from './zh-tw/user-guide';
import * as window from './zh-tw/window';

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
