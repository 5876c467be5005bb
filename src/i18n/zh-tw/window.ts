import type { Texts } from '../zh-cn';

export const window: Texts['window'] = {
  openElsewhere: 'QOR 已在另一個視窗中開啟',
  useHere: '在此視窗中使用',
  ended: 'QOR 已結束，重新啟動後即可繼續',
  libraryLocked: '另一個 QOR 正在使用這個音樂庫。請先關閉它，再重新啟動',
  libraryDamaged: '音樂庫檔案已損壞。QOR 沒有更動它：從備份還原，或將它移走後重新開始',
  diskFull: '磁碟已滿，無法寫入音樂庫。請騰出空間後重試',
  folderReadOnly: '無法寫入音樂庫所在的資料夾。請檢查它的權限',
  sqliteBlocked: '系統拒絕載入 SQLite，而 QOR 用它儲存音樂庫',
  sqliteBlockedByWindows:
    'Windows 拒絕載入 SQLite，而 QOR 用它儲存音樂庫。原因可能是智慧型應用程式控制：可在「Windows 安全性」的「應用程式與瀏覽器控制」中設定',
};

export const pathChooser: Texts['pathChooser'] = {
  home: '主目錄',
  music: '音樂',
  downloads: '下載',
  path: '路徑',
  parentFolder: '上一層資料夾',
  newFolder: '新增資料夾',
  folderName: '資料夾名稱',
  create: '建立',
  chooseFolder: '選擇此資料夾',
  contents: '內容',
  noFolders: '這裡沒有資料夾',
  noFiles: ({ extension }) => `這裡沒有資料夾或 ${extension} 檔案`,
  noSuchFolder: '找不到這個資料夾',
  invalidName: '資料夾不能使用這個名稱',
};
