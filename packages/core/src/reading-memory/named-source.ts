import { foldText } from './fold-text.ts'
import { stemOf, topicWords } from './query-words.ts'

interface Titled {
  title: string
  byline?: string | null
}

/** What is looked at in a question for each source. */
interface Asked {
  text: string
  quotations: string[]
  /** As they are written, and as titles are compared. */
  written: string[]
  plain: string[]
}

const quotations = /["“「『《]([^"“”「」『』《》\n]{2,200})["”」』》]/gu
const subtitle = /(?:[:：|]|\s[-–—]\s).*$/su
const words = /[\p{L}\p{M}\p{N}]+/gu
const articles = new Set(['a', 'an', 'the', 'this', 'that', 'my'])
const textWords = /^(?:book|novel|memoir|article|essay|piece|paper|chapter|blog|post)s?$/
/** What stands between a word for a text and the word of its title: "the book on sleep". */
const links = new Set(['about', 'on', 'called'])
const saying = /^(?:says?|said|writes?|wrote|thinks?|argues?)$/
/** What follows the title or the author of a text in Chinese and Japanese. */
const textFollows =
  /^(?:[”」』》]|这|那|的|讲|写|は|が|の|という|って)*(?:本|篇|部|书|文章|小说|作者|小説|記事|エッセイ|さん|氏|先生|老师|说|写|讲|认为|怎么)/u

/** Tells whether a question names an item by its title or author. Words in common alone don't name it. */
export function sourceNamer(question: string): (source: Titled) => boolean {
  const text = foldText(question)
  const asked: Asked = {
    text,
    quotations: Array.from(question.matchAll(quotations), ([, quotation = '']) => foldText(quotation)),
    written: question.match(words) ?? [],
    plain: plainWords(text),
  }
  return ({ title, byline }) => {
    const name = foldText(title.replace(subtitle, ''))
    if (!name) return false
    const authors = byline?.split(/[,，、;；/&]|\band\b/u).map(foldText) ?? []
    return (
      text === name ||
      asked.quotations.some((quoted) => name.includes(quoted) || quoted.includes(name)) ||
      (isSpaced(name) ? namesWords(asked, name) : namesCharacters(asked, name, 4)) ||
      authors.some((author) => namesAuthor(asked, author))
    )
  }
}

function namesAuthor(asked: Asked, author: string): boolean {
  if (!isSpaced(author)) return namesCharacters(asked, author, 3)
  const parts = author.match(words) ?? []
  const surname = parts.at(-1)
  if (!surname || surname.length < 2 || !asked.text.includes(surname)) return false
  return asked.written.some((word, at) => {
    if (foldText(word) !== surname) return false
    const [before, after] = [at - 1, at + 1].map((next) => foldText(asked.written[next] ?? ''))
    // "price" may be a price, and "Price" at the beginning as well.
    return (
      asked.written.length === 1 ||
      (at > 0 && /^\p{Lu}/u.test(word)) ||
      (parts.length > 1 && before === parts.at(-2)) ||
      before === 'by' ||
      after === 's' ||
      textWords.test(after ?? '') ||
      saying.test(after ?? '')
    )
  })
}

/** The whole title, or a word of it beside one for a text: "the postmortems book". */
function namesWords({ plain }: Asked, title: string): boolean {
  const whole = plainWords(title)
  if (whole.length > 1 && ` ${plain.join(' ')} `.includes(` ${whole.join(' ')} `)) return true
  if (!plain.some((word) => textWords.test(word))) return false
  const topics = topicWords(title).map(({ stem }) => stem)
  const isOfTitle = (word: string | undefined) => topics.includes(word)
  return plain.some((word, at) => {
    if (!textWords.test(word)) return false
    const after = plain[at + 1] ?? ''
    return isOfTitle(plain[at - 1]) || isOfTitle(links.has(after) ? plain[at + 2] : after)
  })
}

/** A short name may also be a word, so something must tell that it is one. */
function namesCharacters({ text }: Asked, name: string, enough: number): boolean {
  const at = text.indexOf(name)
  return (
    name.length > 1 && at >= 0 && (name.length >= enough || textFollows.test(text.slice(at + name.length)))
  )
}

function plainWords(text: string): string[] {
  return (text.match(words) ?? [])
    .filter((word) => !articles.has(word))
    .map((word) => (textWords.test(word) ? word : stemOf(word)))
}

function isSpaced(text: string): boolean {
  return !/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)
}
