import type { Values } from '../values';

export const download = {
  pathNotConfigured: '下载路径未配置',
};

export const downloadPathSetup = {
  title: '设置下载路径',
  description: '首次下载需要选择音乐保存位置。请选择一个您有写入权限的文件夹。',
  selectFolder: '选择文件夹',
  saveFailed: ({ error }: Values<'error'>) => `下载路径设置失败：${error}`,
};

export const changeDownloadPathDialog = {
  changeDownloadPath: '更改下载路径',
  selectFolder: '选择文件夹',
  updating: '正在更新',
  operationFailed: '操作失败',
  changeWarning: '更改下载路径将清空所有已保存的下载路径信息。',
  filesNotDeleted: '下载的文件不会被删除，但需要重新扫描才能显示。',
  selectNewFolder: '请选择新的下载文件夹...',
  updatingSettings: '正在更新设置...',
  unknownError: '未知错误',
  continueButton: '继续',
  closeButton: '关闭',
  pathChanged: '下载路径已更改，请点击刷新按钮扫描本地文件',
};
