import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const about = {
  trailSettings: '設定',
  trailAbout: 'このアプリについて',
  description:
    'バージョン、アップデート、ドキュメント、フィードバック、オープンソースライセンスを確認できます。',
  versionGroup: 'バージョン',
  desktop: 'デスクトップ',
  resourcesGroup: 'リソース',
  advancedGroup: '詳細設定',
  loading: '読み込み中',
  releaseNotes: {
    title: '更新履歴',
    description: '各バージョンの説明と主な変更点を確認できます。',
    label: '更新履歴を見る',
  },
  docs: {
    title: 'ヘルプ',
    description: 'クイックスタート、ライブラリ、リーダー、AI 読書パートナー、設定の説明を読めます。',
    label: 'ヘルプを開く',
  },
  github: {
    title: 'GitHub プロジェクト',
    description: 'ソースコードのリポジトリ、README、プロジェクトの詳細を開きます。',
    label: 'GitHub を開く',
  },
  website: {
    title: 'ウェブサイト',
    description: 'Varelith のウェブサイトを開きます。',
    label: 'ウェブサイトを開く',
  },
  feedback: {
    title: 'フィードバック',
    description: '不具合、提案、再現手順を送信できます。',
    label: 'フィードバックを送る',
  },
  licenses: {
    title: 'オープンソースライセンス',
    description: 'Varelith が使用している {{count}} 件のオープンソースコンポーネントを確認できます。',
    label: 'ライセンスを見る',
    dialogDescription:
      'このアプリは {{count}} 件のサードパーティ製オープンソースコンポーネントを使用しています。',
    close: 'オープンソースライセンスを閉じる',
    searchPlaceholder: 'パッケージまたはライセンスを検索…',
    source: 'ソースコード',
    package: 'パッケージ',
    version: 'バージョン',
    license: 'ライセンス',
  },
  onboarding: {
    title: '初回ガイドをもう一度見る',
    description: '初回起動時のガイドをもう一度開きます。',
    action: 'ガイドを始める',
  },
  developerMode: {
    title: '開発者モード',
    description: 'デバッグ用の項目、内部の状態、開発用の補助機能を表示します。',
    label: '開発者モード',
  },
  dev: {
    simulateAfter: '更新後の表示をシミュレート',
    simulateBefore: '更新前の表示をシミュレート',
    simulateAuto: 'バックグラウンドの確認をシミュレート',
    resetDone: 'アップデートのシミュレーションをリセットしました。',
    hint: '開発ビルド専用です。実際のリリースがなくても、アップデート画面を確認できます。',
  },
  updateAction: {
    check: 'アップデートを確認',
    download: 'アップデートをダウンロード',
    retryDownload: 'ダウンロードを再試行',
    install: '再起動してインストール',
  },
  updateToast: {
    notAvailableTitle: '最新バージョンです',
    notAvailableDescription: '現在利用可能なアップデートはありません。',
  },
  updateState: {
    loading: '更新ステータスを読み取り中です。',
    checking: '新しいバージョンをチェックしています。',
    available: '{{version}} が見つかりました。ダウンロードしてインストールする準備ができました。',
    notAvailable: '最新バージョンを使用しています。',
    downloading: 'アップデートのダウンロード、{{percent}}% 完了しました。',
    downloadError: 'アップデートのダウンロードに失敗しました。再試行できます。',
    downloaded: 'アップデートをダウンロードしました。アプリを再起動してインストールを完了します。',
    error: 'アップデートに失敗しました。後でもう一度試してください。',
    unsupported: 'この環境では自動更新はサポートされていません。',
    idle: '新しいバージョンがあるかどうかを手動で確認できます。',
    errors: {
      failed: 'アップデートに失敗しました。後でもう一度試してください。',
      checkFailed: 'アップデートのチェックに失敗しました。後でもう一度試してください。',
      checkRequired: 'まずアップデートを確認してください。',
      downloadFailed: 'アップデートのダウンロードに失敗しました。後でもう一度試してください。',
      notDownloaded: 'アップデートのダウンロードが完了していません。',
      unsupportedPlatform: 'このシステムでは自動更新はサポートされていません。',
    },
  },
} satisfies Texts['about']
