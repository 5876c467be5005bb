import type { Texts } from '../zh-cn';

export const general: Texts['general'] = {
  cancel: '取消',
  confirm: '確定',
  close: '關閉',
  back: '返回',
  clear: '清除',
  collapse: '收合',
  expand: '展開',
  refresh: '重新整理',
  select: '選取',
  deselect: '取消選取',
  loading: '載入中...',
  loadFailed: '載入失敗',
  enabled: '已啟用',
  disabled: '已停用',
  notSet: '未設定',
  defaultLabel: '預設',
  custom: '自訂',
  systemDefault: '系統預設',
  initializing: '正在初始化...',
  initFailed: '初始化失敗',
  unknownArtist: '未知藝術家',
  delete: '刪除',
  continueText: '繼續',
  more: '更多',
  play: '播放',
  pause: '暫停',
  playNext: '下一首播放',
  addToQueue: '加入佇列',
  addToPlaylist: '加入播放清單',
  minimize: '最小化',
  maximize: '最大化',
  restore: '還原',
  addedToNext: '已加入下一首',
  addedToQueue: '已加入播放佇列',
};

export const nav: Texts['nav'] = {
  home: '首頁',
  search: '搜尋',
  queue: '佇列',
  library: '音樂庫',
  radio: '電台',
  settings: '設定',
  explore: '探索',
  collapseNav: '收起導航欄',
  expandNav: '展開導航欄',
};

export const error: Texts['error'] = {
  networkRequestFailed: '網路請求失敗',
  networkRequestFailedDetail: ({ message }) => `網路請求失敗: ${message}`,
  dataFormatError: '資料格式錯誤',
  unknownError: '未知錯誤',
  connectionTimeout: '連線逾時，請檢查網路',
  sendTimeout: '傳送逾時，請檢查網路',
  receiveTimeout: '接收逾時，請檢查網路',
  certificateFailed: '憑證驗證失敗',
  resourceNotFound: '請求的資源不存在',
  noPermission: '沒有權限存取',
  diskFull: '磁碟已滿',
  notAFolder: '資料夾的位置被同名檔案佔用',
  serverError: ({ code }) => `伺服器錯誤 (${code})`,
  requestFailed: ({ code }) => `請求失敗 (${code})`,
  cannotConnectServer: '無法連線到伺服器',
  networkError: '網路連線失敗',
  serverErrorTitle: '伺服器錯誤',
  notFound: '未找到內容',
  insufficientPermission: '權限不足',
  emptyContent: '暫無內容',
  genericError: '發生錯誤',
  networkErrorSubtitle: '請檢查網路連線後重試',
  serverErrorSubtitle: '服務暫時不可用，請稍後再試',
  notFoundSubtitle: '您請求的內容不存在',
  permissionSubtitle: '您沒有權限存取此內容',
  emptySubtitle: '這裡還沒有任何內容',
  genericSubtitle: '請稍後重試',
  rateLimited: '請求過於頻繁，請稍後再試',
  bilibiliRateLimited: 'Bilibili 風控擋下了這個請求。未登入時最容易發生，在設定裡登入 Bilibili 帳號可大幅減少',
  bilibiliSupportersOnly: 'Bilibili 充電專屬影片，需要已充電的帳號以登入狀態播放',
  retry: '重試',
  sourceUnavailable: ({ source }) => `音源 ${source} 不可用`,
};

export const time: Texts['time'] = {
  hoursMinutes: ({ hours, minutes }) => `${hours} 小時 ${minutes} 分鐘`,
  minutesOnly: ({ minutes }) => `${minutes} 分鐘`,
};

export const permission: Texts['permission'] = {
  storageRequired: '需要儲存權限',
  storageExplanation: '為了將音樂下載到您選擇的資料夾，應用程式需要存取裝置儲存空間的權限。',
  storageInstructions: '點擊「繼續」後，請在系統設定中允許 QOR 存取所有檔案。',
  denied: '權限被拒絕',
  deniedMessage: '儲存權限已被拒絕。如果您想使用自訂下載路徑，請在設定中手動授予權限。',
  insufficientPermission: '權限不足',
  cannotWriteDirectory: '無法寫入所選目錄，請選擇其他位置或授予必要權限。',
  goToSettings: '開啟設定',
};

export const networkStatus: Texts['networkStatus'] = {
  noNetwork: '無網路',
  playbackNetworkError: '播放網路異常',
  retry: '重試',
};

export const importPlatform: Texts['importPlatform'] = {
  bilibili: '嗶哩嗶哩',
  youtube: 'YouTube',
  netease: '網易雲音樂',
  neteaseMusic: '網易雲音樂',
  qqMusic: 'QQ音樂',
  spotify: 'Spotify',
};

export const notification: Texts['notification'] = {
  channelName: 'QOR 音訊播放',
  channelDescription: 'QOR 音樂播放器背景播放通知',
};

export const smtc: Texts['smtc'] = {
  unknownArtist: '未知藝術家',
  live: '直播中',
  unknownStreamer: '未知主播',
  liveRadio: '電台直播',
};

export const tray: Texts['tray'] = {
  appName: 'QOR 音樂播放器',
  unknownArtist: '未知藝術家',
  notPlaying: '未在播放',
  pause: '暫停',
  play: '播放',
  previous: '上一首',
  next: '下一首',
  showWindow: '顯示視窗',
  exit: '退出',
};
