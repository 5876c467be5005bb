import type { Texts } from '../zh-cn';

export const window: Texts['window'] = {
  openElsewhere: 'QOR 已在另一個視窗中開啟',
  useHere: '在此視窗中使用',
  ended: 'QOR 已結束，重新啟動後即可繼續',
};
