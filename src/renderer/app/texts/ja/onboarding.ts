import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const onboarding = {
  ariaLabel: '最初の読書を始める',
  titleStart: '一節を読み、',
  titleEnd: '考えをひとつ残す',
  description: '本文をハイライトし、考えを書き留め、読書アシスタントと話し合えます。',
  enter: 'Varelith に入る',
  skipShow: 'スキップ',
  muteMusic: '音楽をミュート',
  unmuteMusic: 'ミュートを解除',
  entering: '開いています',
  enterFailed: 'アプリを開けませんでした。',
  languageFailed: '言語を切り替えられませんでした。',
  aiNote:
    'AI がなくても、読書とハイライトはできます。アシスタントと話したくなったら、設定で自分のモデルを接続してください。',
  demo: {
    before:
      '本のページには、手を添えても文字が隠れないだけの余白がある。やがて、そこに自分の言葉を書く人が現れた。',
    highlight: 'そのときから、一冊の本に響く声はひとつではなくなった。',
    after: '何年もたって開いても、その言葉は返事を待っている。',
    thought: '余白は、読む人が話すための場所だったのか。',
    reply: 'では、この一文から。著者に何と答えたいですか。',
  },
} satisfies Texts['onboarding']
