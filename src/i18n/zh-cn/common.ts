import type { Values } from '../values';

export const general = {
  cancel: '取消',
  confirm: '确定',
  close: '关闭',
  back: '返回',
  clear: '清除',
  collapse: '收起',
  expand: '展开',
  refresh: '刷新',
  select: '选取',
  deselect: '取消选取',
  loading: '加载中...',
  loadFailed: '加载失败',
  enabled: '已启用',
  disabled: '已禁用',
  notSet: '未设置',
  defaultLabel: '默认',
  custom: '自定义',
  systemDefault: '系统默认',
  initializing: '正在初始化...',
  initFailed: '初始化失败',
  unknownArtist: '未知艺术家',
  delete: '删除',
  continueText: '继续',
  more: '更多',
  play: '播放',
  pause: '暂停',
  playNext: '下一首播放',
  addToQueue: '加入队列',
  addToPlaylist: '加入播放清单',
  minimize: '最小化',
  maximize: '最大化',
  restore: '还原',
  addedToNext: '已加入下一首',
  addedToQueue: '已加入播放队列',
};

export const nav = {
  home: '首页',
  search: '搜索',
  queue: '队列',
  library: '音乐库',
  radio: '电台',
  settings: '设置',
  explore: '探索',
  collapseNav: '收起导航栏',
  expandNav: '展开导航栏',
};

export const error = {
  networkRequestFailed: '网络请求失败',
  networkRequestFailedDetail: ({ message }: Values<'message'>) => `网络请求失败: ${message}`,
  dataFormatError: '数据格式错误',
  unknownError: '未知错误',
  connectionTimeout: '连接超时，请检查网络',
  sendTimeout: '发送超时，请检查网络',
  receiveTimeout: '接收超时，请检查网络',
  certificateFailed: '证书验证失败',
  resourceNotFound: '请求的资源不存在',
  noPermission: '没有权限访问',
  diskFull: '磁盘已满',
  notAFolder: '文件夹的位置被同名文件占用',
  serverError: ({ code }: Values<'code'>) => `服务器错误 (${code})`,
  requestFailed: ({ code }: Values<'code'>) => `请求失败 (${code})`,
  cannotConnectServer: '无法连接到服务器',
  networkError: '网络连接失败',
  serverErrorTitle: '服务器错误',
  notFound: '未找到内容',
  insufficientPermission: '权限不足',
  emptyContent: '暂无内容',
  genericError: '发生错误',
  networkErrorSubtitle: '请检查网络连接后重试',
  serverErrorSubtitle: '服务暂时不可用，请稍后再试',
  notFoundSubtitle: '您请求的内容不存在',
  permissionSubtitle: '您没有权限访问此内容',
  emptySubtitle: '这里还没有任何内容',
  genericSubtitle: '请稍后重试',
  rateLimited: '请求过于频繁，请稍后再试',
  bilibiliRateLimited: 'Bilibili 风控拦下了这个请求。未登录时最容易发生，在设置里登录 Bilibili 账号可大幅减少',
  bilibiliSupportersOnly: 'Bilibili 充电专属视频，需要已充电的账号以登录状态播放',
  retry: '重试',
  sourceUnavailable: ({ source }: Values<'source'>) => `音源 ${source} 不可用`,
};

export const time = {
  hoursMinutes: ({ hours, minutes }: Values<'hours' | 'minutes'>) => `${hours} 小时 ${minutes} 分钟`,
  minutesOnly: ({ minutes }: Values<'minutes'>) => `${minutes} 分钟`,
};

export const permission = {
  storageRequired: '需要存储权限',
  storageExplanation: '为了将音乐下载到您选择的文件夹，应用需要访问设备存储的权限。',
  storageInstructions: '点击「继续」后，请在系统设置中允许 QOR 访问所有文件。',
  denied: '权限被拒绝',
  deniedMessage: '存储权限已被拒绝。如果您想使用自定义下载路径，请在设置中手动授予权限。',
  insufficientPermission: '权限不足',
  cannotWriteDirectory: '无法写入所选目录，请选择其他位置或授予必要权限。',
  goToSettings: '打开设置',
};

export const networkStatus = {
  noNetwork: '无网络',
  playbackNetworkError: '播放网络异常',
  retry: '重试',
};

export const importPlatform = {
  bilibili: '哔哩哔哩',
  youtube: 'YouTube',
  netease: '网易云音乐',
  neteaseMusic: '网易云音乐',
  qqMusic: 'QQ音乐',
  spotify: 'Spotify',
};

export const notification = {
  channelName: 'QOR 音频播放',
  channelDescription: 'QOR 音乐播放器后台播放通知',
};

export const smtc = {
  unknownArtist: '未知艺术家',
  live: '直播中',
  unknownStreamer: '未知主播',
  liveRadio: '电台直播',
};

export const tray = {
  appName: 'QOR 音乐播放器',
  unknownArtist: '未知艺术家',
  notPlaying: '未在播放',
  pause: '暂停',
  play: '播放',
  previous: '上一首',
  next: '下一首',
  showWindow: '显示窗口',
  exit: '退出',
};
