import type { Texts } from '../zh-cn';

export const window: Texts['window'] = {
  openElsewhere: 'QOR is open in another window',
  useHere: 'Use it here',
  ended: 'QOR has ended. Start it again to go on',
};
