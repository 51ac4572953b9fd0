export const storeLoadError = {
  databaseTooNewKicker: '数据库版本较新',
  keepDataKicker: '请先保留数据文件',
  databaseTooNewTitle: '当前版本无法打开这份数据库',
  databaseTooNewMessage:
    '这份本地数据库已经被更新版本的 Varelith 迁移过。请安装最新版继续使用，或从迁移前备份恢复数据后再打开当前版本。',
  loadFailedTitle: '本地数据库加载失败',
  loadFailedMessage: '本地数据库加载失败。',
  restoreHint: '如果重试无效，请在菜单中选择“文件”›“恢复数据库”，用备份恢复。',
  folderClosed: '阅读库所在的文件夹只读或无权访问，请修改其权限后重试。',
  requiredLevel: '数据库需要',
  supportedLevel: '当前应用支持',
  logFile: '日志文件',
  copyLogPath: '复制日志路径',
  retry: '重试',
  openLatest: '打开最新版',
}
