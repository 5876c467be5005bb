export const window = {
  openElsewhere: 'QOR 已在另一个窗口中打开',
  useHere: '在此窗口中使用',
  ended: 'QOR 已退出，重新启动后即可继续',
};
