export const window = {
  openElsewhere: 'QOR 已在另一个窗口中打开',
  useHere: '在此窗口中使用',
  ended: 'QOR 已退出，重新启动后即可继续',
  libraryLocked: '另一个 QOR 正在使用这个音乐库。请先关闭它，再重新启动',
  libraryDamaged: '音乐库文件已损坏。QOR 没有改动它：从备份恢复，或将它移走后重新开始',
  diskFull: '磁盘已满，无法写入音乐库。请腾出空间后重试',
  folderReadOnly: '无法写入音乐库所在的文件夹。请检查它的权限',
};
