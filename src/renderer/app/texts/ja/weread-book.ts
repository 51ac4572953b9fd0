import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const wereadBook = {
  openWeRead: 'WeRead を開く',
  weReadFallback: 'WeRead',
  nativeAppMissing:
    'WeRead アプリが見つかりませんでした。設定 / WeRead でウェブ版で開く方法に切り替えるか、WeRead アプリをインストールして再試行してください。',
  openFailed: 'WeReadを開けませんでした。後でもう一度試してください。',
  keyChanged: '途中で API キーが変更されました。もう一度お試しください。',
  libraryRestored: '途中でバックアップが復元されました。もう一度お試しください。',
  syncing: '同期中',
  syncBook: 'この本を同期',
  tocLabel: 'WeRead の章',
  notesLabel: 'WeRead のハイライトと感想',
  emptyChapter: 'この章には同期されたハイライトや感想はありません。',
  readingTime: '読書時間 {{count}} 分',
  readingTime_other: '読書時間 {{count}} 分',
  noteCount: '{{count}} 件',
  noteCount_other: '{{count}} 件',
  thoughtLabel: '感想',
  notesBackLabel: 'ハイライト',
  readerBackToNotes: 'ハイライトと感想に戻る',
  readerExpand: '広げる',
  readerClose: '閉じる',
  chapterFallback: '章 {{chapterUid}}',
} satisfies Texts['wereadBook']
