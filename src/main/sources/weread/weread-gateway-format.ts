import { definedFields } from '#shared/defined-fields.ts'
import { isHttpUrl } from '#shared/http-url.ts'
import { isRecord } from '#shared/runtime-guards.ts'
import type { WeReadReadingStats, WeReadStatsMode } from '#shared/sources/weread-stats.ts'
import type { WeReadBook, WeReadChapter, WeReadHighlight, WeReadThought } from '#shared/sources/weread.ts'
import { WeReadGatewayDecodeError } from './errors.ts'

export type Fields = Record<string, unknown>

/** One request to the gateway, and how its answer becomes our records. */
export interface GatewayCall<Result> {
  /** The gateway ignores parameters that are nested. */
  body: Fields
  read(answer: Fields): Result
}

export interface Page<Item> {
  items: Item[]
  hasMore: boolean
  /** What asks for the next page. */
  cursor: number | undefined
}

/** What one answer says of a book; the rest comes from other answers. */
export type BookFacts = Partial<WeReadBook>
export type Notebook = BookFacts & { bookId: string }

export const GATEWAY_PATH = '/api/agent/gateway'
export const ERRCODE_WRONG_KEY = -2010
export const ERRCODE_RATE_LIMIT = -2014

const SKILL_VERSION = '1.0.6'
const PAGE_SIZE = 100
const HOUR_S = 3600
const GATEWAY_ZONE_S = 8 * HOUR_S

const call = <Result>(
  name: string,
  parameters: Fields,
  read: (answer: Fields) => Result,
): GatewayCall<Result> => ({
  body: { api_name: name, skill_version: SKILL_VERSION, ...parameters },
  read,
})

export const notebooksCall = (lastSort?: number, count = PAGE_SIZE) =>
  call('/user/notebooks', { count, lastSort }, (answer): Page<Notebook> => {
    const entries = requiredList(answer['books'])
    const items = entries.flatMap((entry) => {
      const book = fieldsOf(entry['book'] ?? entry)
      const bookId = text(entry['bookId'] ?? book['bookId'])
      if (!bookId) return []
      return definedFields({
        bookId,
        ...bookFacts(book),
        readingProgress: percentage(entry['readingProgress']),
        markedStatus: whole(entry['markedStatus']),
        sort: whole(entry['sort']),
      })
    })
    // Taken for an empty account, such a list would empty the shelves.
    if (entries.length > 0 && items.length === 0) throw new WeReadGatewayDecodeError()
    return { items, hasMore: flag(answer['hasMore']), cursor: whole(entries.at(-1)?.['sort']) }
  })

export const chaptersCall = (bookId: string) =>
  call('/book/chapterinfo', { bookId }, (answer) => chaptersOf(requiredList(answer['chapters'])))

export const highlightsCall = (bookId: string) =>
  call('/book/bookmarklist', { bookId }, (answer) => ({
    book: bookFacts(fieldsOf(answer['book'])),
    chapters: chaptersOf(list(answer['chapters'])),
    highlights: requiredList(answer['updated']).flatMap((mark) => {
      const markText = text(mark['markText'])
      const chapterUid = whole(mark['chapterUid'])
      if (!markText || chapterUid === undefined) return []
      const createTime = whole(mark['createTime']) ?? 0
      return definedFields<WeReadHighlight>({
        bookId,
        chapterUid,
        range: text(mark['range']),
        markText,
        createTime,
      })
    }),
  }))

export const thoughtsCall = (bookId: string, synckey = 0) =>
  // Here alone the gateway wants `bookid` in small letters.
  call('/review/list/mine', { bookid: bookId, count: PAGE_SIZE, synckey }, (answer): Page<WeReadThought> => ({
    items: requiredList(answer['reviews']).flatMap((entry) => {
      const review = fieldsOf(entry['review'] ?? entry)
      const reviewId = text(review['reviewId'] ?? entry['reviewId'])
      const content = text(review['content'])
      if (!reviewId || !content) return []
      return definedFields<WeReadThought>({
        reviewId,
        bookId,
        userVid: whole(fieldsOf(review['author'])['userVid'] ?? review['userVid']),
        chapterUid: whole(review['chapterUid']),
        chapterName: text(review['chapterName']),
        range: text(review['range']),
        abstract: text(review['abstract']),
        content,
        createTime: whole(review['createTime']) ?? 0,
      })
    }),
    hasMore: flag(answer['hasMore']),
    cursor: whole(answer['synckey']),
  }))

export const progressCall = (bookId: string) =>
  call('/book/getprogress', { bookId }, (answer) => {
    const book = fieldsOf(answer['book'] ?? answer)
    return definedFields<BookFacts>({
      readingProgress: percentage(book['progress']),
      currentChapterUid: whole(book['chapterUid']),
      currentChapterOffset: whole(book['chapterOffset']),
      readingTime: whole(book['readingTime']),
      recordReadingTime: whole(book['recordReadingTime']),
      lastReadAt: whole(book['updateTime']),
    })
  })

export const readingStatsCall = (mode: WeReadStatsMode, baseTimeSeconds?: number) =>
  call(
    '/readdata/detail',
    { mode, baseTime: baseTimeSeconds === undefined ? undefined : gatewayNoon(baseTimeSeconds) },
    readingStatsOf,
  )

function readingStatsOf(answer: Fields): WeReadReadingStats {
  // Each field is optional, so an announcement alone would read as a period without reading.
  if (answer['upgrade_info'] && Object.keys(answer).every((key) => /^(upgrade_info|err)/.test(key)))
    throw new WeReadGatewayDecodeError()
  const readTimes = Object.entries(fieldsOf(answer['readTimes']))
  return definedFields<WeReadReadingStats>({
    totalReadTime: whole(answer['totalReadTime']) ?? 0,
    readDays: whole(answer['readDays']),
    dayAverageReadTime: whole(answer['dayAverageReadTime']),
    readStat: list(answer['readStat']).flatMap((item) => {
      const [stat, counts] = [text(item['stat']), text(item['counts'])]
      return stat && counts ? { stat, counts } : []
    }),
    readTimes: Object.fromEntries(readTimes.map(([key, seconds]) => [dateOf(key), whole(seconds) ?? 0])),
    readLongest: list(answer['readLongest']).map((entry) => {
      const book = fieldsOf(entry['book'] ?? entry['albumInfo'] ?? entry)
      const { title = text(book['name']), author = text(book['authorName']), cover } = bookFacts(book)
      return definedFields({
        bookId: text(book['bookId']),
        title,
        author,
        cover,
        readTime: whole(entry['readTime']),
      })
    }),
    preferCategoryWord: text(answer['preferCategoryWord']),
    preferTimeWord: text(answer['preferTimeWord']),
    authorCount: whole(answer['authorCount']),
  })
}

/** The gateway's days begin at midnight UTC+8; its noon of our date lies in the period that we mean. */
function gatewayNoon(seconds: number): number {
  const local = new Date(seconds * 1000)
  return Date.UTC(local.getFullYear(), local.getMonth(), local.getDate(), 12) / 1000 - GATEWAY_ZONE_S
}

/** The date that a key of the gateway's names, as its midnight in UTC. */
function dateOf(key: string): string {
  const seconds = whole(key)
  return seconds === undefined ? key : String(seconds + GATEWAY_ZONE_S)
}

/** The failure that an answer reports, whatever its HTTP status. */
export function failureOf(answer: Fields): { code: number; text: string | undefined } | undefined {
  const code = Number(answer['errcode'] ?? answer['errCode'])
  return code ? { code, text: text(answer['errmsg'] ?? answer['errMsg']) } : undefined
}

export const announcesUpgrade = (answer: Fields): boolean => Boolean(answer['upgrade_info'])

function bookFacts(book: Fields): BookFacts {
  const cover = text(book['cover'])
  return definedFields({
    title: text(book['title']),
    author: text(book['author']),
    cover: cover && isHttpUrl(cover) ? cover : undefined,
    intro: text(book['intro']),
  })
}

function chaptersOf(entries: Fields[]): WeReadChapter[] {
  return entries.flatMap((entry, position) => {
    const chapterUid = whole(entry['chapterUid'])
    if (chapterUid === undefined) return []
    const chapterIdx = whole(entry['chapterIdx']) ?? position
    return { chapterUid, chapterIdx, title: text(entry['title']) ?? '', level: whole(entry['level']) || 1 }
  })
}

const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})
const list = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : [])
const flag = (value: unknown) => Number(value) > 0

function requiredList(value: unknown): Fields[] {
  if (!Array.isArray(value)) throw new WeReadGatewayDecodeError()
  return value.map(fieldsOf)
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number'
    ? String(value).trim() || undefined
    : undefined
}

/** Numbers also come as text. None of those that we read can be negative. */
function whole(value: unknown): number | undefined {
  const number = Math.round(Number(text(value)))
  return Number.isSafeInteger(number) && number >= 0 ? number : undefined
}

function percentage(value: unknown): number | undefined {
  const number = whole(value)
  return number && Math.min(number, 100)
}
