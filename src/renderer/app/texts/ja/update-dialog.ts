import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const updateDialog = {
  afterBadge: '更新されました',
  beforeBadge: '新しいバージョンが利用可能になりました',
  readyBadge: 'アップデートの準備ができました',
  afterLeadWithHighlights: 'Varelithが更新されました。このリリースでは以下がもたらされます。',
  afterLead: 'Varelithが最新バージョンにアップデートされました。',
  beforeLeadWithHighlights: '新しいバージョンが利用可能です。ハイライト:',
  beforeLead: '新しいバージョンが利用可能です。最新のエクスペリエンスを更新します。',
  readyLead:
    'アップデートのダウンロードが完了しました。今すぐ再起動するか、後で終了するときに自動的にインストールできます。',
  tagline: '新しいページをめくる',
  start: '使い始める',
  later: '後で',
  backgroundDownload: 'バックグラウンドで続行',
  restartLater: '後で再起動',
  updateNow: '今すぐ更新',
  install: '再起動して更新',
  retryDownload: 'ダウンロードを再試行',
  downloading: 'ダウンロード中 {{percent}}%',
  preparingDownload: 'ダウンロードを準備中…',
  progressDetails: '{{transferred}} / {{total}} · {{speed}}/秒',
  progressDetailsWaitingSpeed: '{{transferred}} / {{total}} · 速度を計算中',
  progressAria: 'アップデートのダウンロード {{percent}} パーセント、{{details}}',
  type: {
    new: '新規',
    changed: '変更',
    deprecated: '非推奨',
    fixed: '修正',
  },
} satisfies Texts['updateDialog']
