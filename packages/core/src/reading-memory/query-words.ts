import { foldText } from './fold-text.ts'

/** A word of a question, or two neighbouring characters of a script that writes no spaces. */
export interface QueryWord {
  text: string
  /** What the forms of the word begin with. Only words of alphabets have one. */
  stem?: string
}

// What people ask with rather than about.
const askingWords = new Set(
  `a about after again all also am an and any anything are as at be because been before being but by can could did
  do does doing don't down each ever find found for from get go going got had happen happened has have having he her
  here him his how i idea if in into is it its just know like made make me more most much my no not note noted notes of
  off on once one only or other our out over own read really right said same say says she should so some someone
  something such tell than that the their them then there these they thing things think thought thoughts this those
  through to too up very was way we were what when where which while who why will with without would write wrote
  written you your
  我 你 他 她 它 我们 你们 他们 自己 的 了 是 在 有 和 与 或 也 都 就 而 及 着 过 吗 呢 吧 啊 把 被 对 从 到 给 让 向 为 之 其 这 那 这个 那个 这些
  那些 这样 那样 个 一个 些 种 次 件 件事 那件 事 用 本 一 不 没 没有 很 太 更 最 还 又 再 才 会 能 才能 能不 不能 不被 可以 应该 该 要 想 说 看 写 记 做 得 地 去 来 上 下 里 中 时 时候
  怎么 怎样 怎么样 如何 什么 为什么 哪 哪些 哪里 谁 多少 几 是否 有没有 关于 对于 曾经 之前 以前 到底 总是 觉得 认为 想法 看法 观点 理解 说过 写过
  提到 笔记 办 办法 问题 感觉 影响 行 好
  この その あの どの これ それ あれ どれ ここ そこ どこ こと もの とき ため ところ よう そう どう なに だれ いつ なぜ くらい どのくらい いくつ について
  という する した して します しました しよう いる いた ある あった なる なった です ます でした ました から まで より ので のに けど だけ ほど など また
  もっと わたし 私 僕 自分 何 誰 思 考 書 言 方 何か 何だ 誰か 思う 思い 思っ 思え 考え 書い 書く 言う 言い 言っ 読む 読ん 感じ`
    .split(/\s+/)
    .filter(Boolean),
)

// Longer ones first. A plural or a tense may leave a short word, the others only a long one.
const derivations =
  /(?<=.{4})(?:ational|ization|fulness|iveness|ingly|ation|ition|ness|ment|dom|ship|hood|able|ible|ance|ence|ally|ity|ion|ive|ant|ent|ful|ous|ism|ist|al|ly|er|or)$/
const inflections = /(?<=.{3})(?:ing|ed)$/

/** The beginning of a Japanese verb or adjective, which tells more than its ideograph. Particles begin none. */
const inflectedWords = /(?<!\p{Script=Han})\p{Script=Han}(?![はをにのでとへもがや])\p{Script=Hiragana}/gu

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' })
const alphabeticWords = /[[\p{L}\p{M}\p{N}]--[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー々]]+/gv
// Shorter runs of kana are endings and particles.
const scriptRuns = new RegExp(
  String.raw`(?<ideographs>[\p{Script=Han}々]+)|[\p{Script=Katakana}ー]{2,}|[\p{Script=Hiragana}ー]{3,}|(?<word>${alphabeticWords.source})`,
  'gv',
)

/** What a question is about, each once. One that only asks is taken by all its words. */
export function queryWords(query: string): QueryWord[] {
  const text = foldText(query)
  const words = wordsOf(text, (word) => askingWords.has(word))
  return words.length > 0 ? words : wordsOf(text, () => false)
}

function wordsOf(query: string, isLeftOut: (word: string) => boolean): QueryWord[] {
  const words = new Map<string, QueryWord>()
  const add = (text: string, stem?: string) => isLeftOut(text) || words.getOrInsert(text, { text, stem })
  for (const [beginning] of query.matchAll(inflectedWords)) add(beginning)
  let single = ''
  for (const { segment, isWordLike } of segmenter.segment(query)) {
    const before = single
    single = ''
    if (!isWordLike || isLeftOut(segment)) continue
    if (segment.length > 2 && segment.search(inflectedWords) >= 0) add(segment)
    for (const { 0: part, groups } of segment.replace(/['’]s$/, '').matchAll(scriptRuns)) {
      const characters = Array.from(part)
      if (groups?.['word']) add(part, stemOf(part))
      else if (!groups?.['ideographs']) add(part)
      else if (characters.length > 1)
        // Notes may part or shorten a longer word in another way.
        for (let at = 1; at < characters.length; at++) add(`${characters[at - 1]}${characters[at]}`)
      else {
        add(part)
        // Single characters in a row may be a word that the dictionary lacks.
        if (before) add(before + part)
        single = part
      }
    }
  }
  return [...words.values()]
}

/** How far a text holds each word: 1 for the word itself, less for another form of it. */
export function matchWords(text: string, words: readonly QueryWord[]): number[] {
  const folded = foldText(text)
  const written = new Set(folded.match(alphabeticWords))
  const stems = new Set([...written].map(stemOf))
  return words.map(({ text: word, stem }) => {
    if (stem === undefined) return folded.includes(word) ? 1 : 0
    return written.has(word) ? 1 : stems.has(stem) ? 0.8 : 0
  })
}

function stemOf(word: string): string {
  return word
    .replace(/(?<=..)ie[sd]$/, 'y')
    .replace(/(?<=...)(?<![sui])s$/, '')
    .replace(derivations, '')
    .replace(inflections, '')
    .replace(/(?<=.{3})e$|(?<=.{4})[iy]$|(?<=..)([^aeious])(?=\1$)/, '')
}
