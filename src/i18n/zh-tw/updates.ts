import type { Texts } from '../zh-cn';

export const updateDialog: Texts['updateDialog'] = {
  title: '發現新版本',
  releaseNotes: '更新內容',
  viewChangelog: '查看完整更新日誌',
  downloading: ({ percent }) => `下載中... ${percent}%`,
  installingRestart: '正在安裝更新，應用程式將重新啟動...',
  installingOpening: '正在開啟安裝程式...',
  readyToInstall: '安裝包已就緒',
  installPermissionRequired: '需要允許 QOR 安裝未知來源應用程式後才能繼續',
  openInstallSettings: '開啟安裝權限',
  later: '稍後再說',
  retry: '重試',
  updateNow: '立即更新',
  openReleasePage: '開啟發佈頁面',
  installNow: '安裝',
};

export const updateProvider: Texts['updateProvider'] = {
  checkFailed: '檢查更新失敗',
  downloadFailed: '下載更新失敗',
  installFailed: '安裝更新失敗',
};
