import type { Values } from '../values';

export const updateDialog = {
  title: '发现新版本',
  releaseNotes: '更新内容',
  viewChangelog: '查看完整更新日志',
  downloading: ({ percent }: Values<'percent'>) => `下载中... ${percent}%`,
  installingRestart: '正在安装更新，应用将重启...',
  installingOpening: '正在打开安装程序...',
  readyToInstall: '安装包已就绪',
  installPermissionRequired: '需要允许 QOR 安装未知来源应用后才能继续',
  openInstallSettings: '打开安装权限',
  later: '稍后再说',
  retry: '重试',
  updateNow: '立即更新',
  openReleasePage: '打开发布页面',
  installNow: '安装',
};

export const updateProvider = {
  checkFailed: '检查更新失败',
  downloadFailed: '下载更新失败',
  installFailed: '安装更新失败',
};
