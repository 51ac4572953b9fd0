import type { UiLanguage } from '#shared/settings-types.ts'

type Lines = [enter: string, rest: string]

const agentPresenceLineMap: Record<UiLanguage, Record<string, Lines>> = {
  'zh-CN': {
    'reading-partner': ['铅笔削好了，你读到哪儿我跟到哪儿。', '书签夹在你停下的那页，我先歇会儿。'],
    'root-reviewer': ['小锤带来了，先敲哪个“因此”？', '敲过的地方都做了记号，回头再验。'],
    'question-mentor': ['我来了，先不急着要答案。', '问题给你留在桌上，慢慢想。'],
    'insight-editor': ['明信片备好了，你们先聊。', '要紧的都抄下了，压在台灯底下。'],
    'concept-translator': ['哪个词挡路了？指给我看。', '词条都归好了，生词等我回来。'],
    'structure-navigator': ['海图摊开了，这一段我来领。', '航标都立好了，后面你自己开。'],
    'evidence-archivist': ['卡片柜开了，出处一条条来对。', '卡片都已归位，页码一个不少。'],
    'reader-advocate': ['我坐你这边，谁也别想改掉你的话。', '你的原话我收好了，一字没动。'],
    'final-copy-editor': ['红笔在手，稿子拿来。', '笔帽盖上了，余下的字都有用。'],
    'logic-auditor': ['账本翻开了，每个“所以”都来对账。', '账先结到这儿，欠的我都记着。'],
    'risk-examiner': ['标签备好了，先看它对谁不管用。', '注意事项贴在外面了，用前看一眼。'],
    'action-calibrator': ['说吧，明天一早先做哪件小事？', '下一步写在门口了，出门就能看见。'],
  },
  en: {
    'reading-partner': ['Pencil sharpened. Where are we?', 'I left the bookmark where you stopped.'],
    'root-reviewer': [
      'I brought the hammer. Which “therefore” first?',
      'The hollow spots are marked in chalk.',
    ],
    'question-mentor': ['I’m here, and in no hurry for answers.', 'I’ll leave the question on your desk.'],
    'insight-editor': [
      'Postcards ready. You two talk first.',
      'What mattered is copied out, under the lamp.',
    ],
    'concept-translator': ['Show me the word that’s in your way.', 'The glossary is in order till I’m back.'],
    'structure-navigator': ['Chart’s open. I’ll take this stretch.', 'The buoys are set. The helm is yours.'],
    'evidence-archivist': [
      'The card drawer is open. Sources, please.',
      'Every card is filed, page numbers and all.',
    ],
    'reader-advocate': ['I’m on your side of the table.', 'Your own words are safe, just as you wrote them.'],
    'final-copy-editor': ['Red pen out. Hand me the draft.', 'Cap’s on. What is left can stay.'],
    'logic-auditor': [
      'Ledger open. Let’s see what pays for each “so”.',
      'Books closed for now; the debts are noted.',
    ],
    'risk-examiner': ['Labels ready. Who is this not for?', 'The cautions are on the label. Do read it.'],
    'action-calibrator': ['So, what’s the small thing for tomorrow?', 'Your next step is taped to the door.'],
  },
  ja: {
    'reading-partner': ['鉛筆を削ってきました。どこから読みましょう。', '栞は、あなたが止まったページに。'],
    'root-reviewer': ['小槌を持ってきた。どの「だから」から叩こうか。', '空洞には印をつけておいた。'],
    'question-mentor': ['来ましたよ。答えは急がずに。', '問いは机の上に置いておきますね。'],
    'insight-editor': ['葉書は用意しました。まずはお話しください。', '大事なところは書き写してあります。'],
    'concept-translator': ['つまずいた言葉を見せてください。', '用語帳は整えておきました。'],
    'structure-navigator': ['海図を広げた。この先は案内しよう。', '目印は立てた。舵は任せるよ。'],
    'evidence-archivist': [
      '目録を開けました。出典を確かめましょう。',
      'カードはすべて元の場所に戻しました。',
    ],
    'reader-advocate': ['私はあなたの側に座ります。', 'あなたの言葉は、そのまま預かっています。'],
    'final-copy-editor': ['赤ペンはある。原稿をどうぞ。', 'ペンを置く。残った言葉は要る言葉だ。'],
    'logic-auditor': [
      '帳簿を開きます。「だから」を照合しましょう。',
      '今日はここで締めます。不足は控えました。',
    ],
    'risk-examiner': ['ラベルを用意しました。誰に効かないかを見ます。', '注意書きは表に貼っておきました。'],
    'action-calibrator': ['さて、明日の朝は何から始めます？', '次の一歩は玄関に貼っておきました。'],
  },
}

const defaultAgentPresenceLines: Record<UiLanguage, Lines> = {
  'zh-CN': ['我在，陪你一起读。', '我先退到一边，需要时叫我。'],
  en: ['I’m here, and I’ll read along.', 'I’ll step back for now.'],
  ja: ['ここにいます。一緒に読みましょう。', 'ひとまず下がりますね。'],
}

/** What an agent says as it is switched on or off. */
export function agentPresenceLine(
  personaId: string | undefined,
  language: UiLanguage,
  joins: boolean,
): string {
  const [enter, rest] = agentPresenceLineMap[language][personaId ?? ''] ?? defaultAgentPresenceLines[language]
  return joins ? enter : rest
}
