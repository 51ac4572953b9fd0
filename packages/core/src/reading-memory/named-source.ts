import { foldText } from './fold-text.ts'
import { stemOf, topicWords } from './query-words.ts'

interface Titled {
  title: string
  byline?: string
}

const quotations = /["“「『《]([^"“”「」『』《》\n]{2,200})["”」』》]/gu
const subtitle = /\s*(?:[:：|]|\s[-–—]\s).*$/su
const words = /[\p{L}\p{M}\p{N}]+/gu
const articles = new Set(['a', 'an', 'the', 'this', 'that', 'my'])
const textWords = /^(?:book|novel|memoir|article|essay|piece|paper|chapter|blog|post)s?$/
/** What stands between a title's word and what it is the title of: "the book on sleep". */
const links = new Set(['about', 'on', 'called'])
const saying = /^(?:says?|said|writes?|wrote|thinks?|argues?)$/
/** What follows the title or the author of a text in Chinese and Japanese. */
const textFollows =
  /^(?:[”」』》]|这|那|的|讲|写|は|が|の|という|って)*(?:本|篇|部|书|文章|小说|作者|小説|記事|エッセイ|さん|氏|先生|老师|说|写|讲|认为|怎么)/u

/** Whether a question names an item by its title or author. Words in common alone don't name it. */
export function namesSource(question: string, { title, byline = '' }: Titled): boolean {
  const name = foldText(title.replace(subtitle, ''))
  if (!name) return false
  for (const [, quotation = ''] of question.matchAll(quotations)) {
    const quoted = foldText(quotation)
    if (name.includes(quoted) || quoted.includes(name)) return true
  }
  const authors = byline.split(/[,，、;；/&]|\band\b/u).map(foldText)
  return (
    (isSpaced(name) ? namesWords(question, name) : namesCharacters(question, name, 4)) ||
    authors.some((author) => namesAuthor(question, author))
  )
}

function namesAuthor(question: string, author: string): boolean {
  if (!isSpaced(author)) return namesCharacters(question, author, 3)
  const parts = author.match(words) ?? []
  const surname = parts.at(-1)
  if (!surname || surname.length < 2) return false
  const written = question.match(words) ?? []
  return written.some((word, at) => {
    if (foldText(word) !== surname) return false
    const [before = '', after = ''] = [written[at - 1], written[at + 1]].map((next) => foldText(next ?? ''))
    // "price" may be a price, and "Price" at the beginning as well.
    return (
      (at > 0 && /^\p{Lu}/u.test(word)) ||
      (parts.length > 1 && before === parts.at(-2)) ||
      before === 'by' ||
      after === 's' ||
      textWords.test(after) ||
      saying.test(after)
    )
  })
}

/** The whole title, or a word of it beside one for a text: "the postmortems book". */
function namesWords(question: string, title: string): boolean {
  const [asked, whole] = [plainWords(foldText(question)), plainWords(title)]
  if (whole.length > 1 && ` ${asked.join(' ')} `.includes(` ${whole.join(' ')} `)) return true
  const topics = topicWords(title).map(({ stem }) => stem)
  const isOfTitle = (word: string | undefined) => topics.includes(word)
  return asked.some((word, at) => {
    if (!textWords.test(word)) return false
    const after = asked[at + 1] ?? ''
    return isOfTitle(asked[at - 1]) || isOfTitle(links.has(after) ? asked[at + 2] : after)
  })
}

/** A short name may also be a word, so something must tell that it is one. */
function namesCharacters(question: string, name: string, enough: number): boolean {
  const asked = foldText(question)
  const at = asked.indexOf(name)
  return (
    name.length > 1 && at >= 0 && (name.length >= enough || textFollows.test(asked.slice(at + name.length)))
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
