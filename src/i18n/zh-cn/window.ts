import type { Values } from '../values';

export const window = {
  openElsewhere: 'QOR 已在另一个窗口中打开',
  useHere: '在此窗口中使用',
  ended: 'QOR 已退出，重新启动后即可继续',
  libraryLocked: '另一个 QOR 正在使用这个音乐库。请先关闭它，再重新启动',
  libraryDamaged: '音乐库文件已损坏。QOR 没有改动它：从备份恢复，或将它移走后重新开始',
  diskFull: '磁盘已满，无法写入音乐库。请腾出空间后重试',
  folderReadOnly: '无法写入音乐库所在的文件夹。请检查它的权限',
  sqliteBlocked: '系统拒绝加载 SQLite，而 QOR 用它保存音乐库',
  sqliteBlockedByWindows:
    'Windows 拒绝加载 SQLite，而 QOR 用它保存音乐库。原因可能是智能应用控制：可在“Windows 安全中心”的“应用和浏览器控制”中设置',
};

export const pathChooser = {
  home: '主目录',
  music: '音乐',
  downloads: '下载',
  path: '路径',
  parentFolder: '上一级文件夹',
  newFolder: '新建文件夹',
  folderName: '文件夹名称',
  create: '创建',
  chooseFolder: '选择此文件夹',
  contents: '内容',
  noFolders: '这里没有文件夹',
  noFiles: ({ extension }: Values<'extension'>) => `这里没有文件夹或 ${extension} 文件`,
  noSuchFolder: '找不到这个文件夹',
  invalidName: '文件夹不能使用这个名称',
};
