import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const storeLoadError = {
  databaseTooNewKicker: 'データベースのバージョンが新しいです',
  keepDataKicker: 'データ ファイルを保管してください',
  databaseTooNewTitle: 'このアプリのバージョンではこのデータベースを開けません',
  databaseTooNewMessage:
    'このローカル データベースは、新しいバージョンのVarelithによってすでに移行されています。最新リリースをインストールして続行するか、このバージョンで開く前に移行前のバックアップを復元してください。',
  loadFailedTitle: 'ローカル データベースのロードに失敗しました',
  loadFailedMessage: 'ローカル データベースのロードに失敗しました。',
  restoreHint:
    '再試行しても開けない場合は、メニューの「ファイル」›「データベースを復元」でバックアップを選んでください。',
  folderClosed:
    'ライブラリのあるフォルダは読み取り専用か、アクセス権がありません。権限を変更して、もう一度お試しください。',
  requiredLevel: 'データベースには次の要件が必要です',
  supportedLevel: 'アプリがサポート',
  logFile: 'ログファイル',
  copyLogPath: 'ログのパスをコピー',
  retry: '再試行',
  openLatest: '最新リリースを開く',
} satisfies Texts['storeLoadError']
