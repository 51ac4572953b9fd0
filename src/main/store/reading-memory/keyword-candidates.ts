import type { ReadableDatabase } from '#main/db/handle.ts'
import { foldText } from '#core/reading-memory/fold-text.ts'
import { matchWords, queryWords, type QueryWord } from '#core/reading-memory/query-words.ts'
import type { ReadingMemoryScope } from '#shared/reading-memory-search.ts'
import { scopeArticleFilter } from './evidence-scope.ts'
import type { ReadingEvidenceCandidate } from './evidence-search.ts'

interface RatedCandidate extends ReadingEvidenceCandidate {
  searchText: string
  /** Of a highlight, whose search text holds its surroundings as well. */
  quote: string | null
  isJudgment: number
  isUserAuthored: number
  updatedAt: string
}

/** A hit with the share of the query's words that it holds, by weight; 2 where it holds the query as it stands. */
export interface KeywordCandidate extends ReadingEvidenceCandidate {
  match: number
  /** Of matches that are as good, the reader's judgments have the higher one. */
  grade: number
}

/** The best of those that do not quote the query, as the note does from which a search sets out. */
export function bestPartialMatch(candidates: readonly { match: number }[]): number {
  return Math.max(0, ...candidates.map(({ match }) => match).filter((match) => match <= 1))
}

const candidateLimit = 40
/** What holds less than this share of the best match is found by accident. */
const leastShare = 0.25
/** Of a long passage, its beginning is enough to tell what it is about. */
const wordLimit = 64
/** So many entries are compared with the query word by word. */
const ratedLimit = 400
/** Once rarer words have found so many, a frequent one only ranks them. */
const enoughFound = 5000
const trigramLength = 3
/** Each trigram of a phrase costs the index a cursor. */
const longestIndexedPhrase = 256

/** The entries that hold most of the query's words, the rare ones counting most. */
export function selectKeywordCandidates(
  db: ReadableDatabase,
  query: string,
  scope: ReadingMemoryScope,
): KeywordCandidate[] {
  const phrase = foldText(query)
  if (!phrase) return []
  const found = queryWords(query).slice(0, wordLimit)
  const words = found.length > 0 ? found : [{ text: phrase }]

  const admits = scopeTest(db, scope)
  const entryCount = db.value<number>('select max(fts_key) from reading_memory_evidence_entries') ?? 0
  const hits = words
    .map((word) => ({ word, keys: selectKeys(db, word).filter(admits) }))
    .filter(({ keys }) => keys.length > 0)
    .sort((a, b) => a.keys.length - b.keys.length)
    .map(({ word, keys }) => ({ word, keys, weight: weightOf(word, keys.length / entryCount) }))

  const scores = new Map<number, number>()
  for (const { keys, weight } of hits) {
    const isOpen = scores.size < enoughFound
    for (const key of new Set(keys)) {
      const score = scores.get(key)
      if (score !== undefined || isOpen) scores.set(key, (score ?? 0) + weight)
    }
  }
  const likely = [...scores].sort((a, b) => b[1] - a[1] || b[0] - a[0]).slice(0, ratedLimit)
  return rate(
    selectCurrent(
      db,
      likely.map(([key]) => key),
    ),
    phrase,
    hits,
  )
}

function rate(
  candidates: RatedCandidate[],
  phrase: string,
  hits: { word: QueryWord; weight: number }[],
): KeywordCandidate[] {
  const words = hits.map(({ word }) => word)
  const whole = hits.reduce((sum, { weight }) => sum + weight, 0)
  function shareOf(text: string): number {
    const shares = matchWords(text, words)
    return hits.reduce((sum, { weight }, at) => sum + weight * (shares[at] ?? 0), 0) / whole
  }
  function matchOf({ searchText, quote }: RatedCandidate): number {
    if (foldText(searchText).includes(phrase)) return 2
    const share = shareOf(searchText)
    return quote === null ? share : (share + shareOf(quote)) / 2
  }
  const rated = candidates.map((candidate) => {
    const match = matchOf(candidate)
    const { isJudgment, isUserAuthored } = candidate
    return { ...candidate, match, grade: 4 * Math.round(match * 10) + 2 * isJudgment + isUserAuthored }
  })
  const best = bestPartialMatch(rated)
  return rated
    .filter(({ match }) => match > 0 && match >= best * leastShare)
    .sort(
      (a, b) =>
        b.grade - a.grade ||
        b.match - a.match ||
        b.updatedAt.localeCompare(a.updatedAt) ||
        a.id.localeCompare(b.id),
    )
    .slice(0, candidateLimit)
    .map(({ id, articleId, targetId, sourceVersion, match, grade }) => ({
      id,
      articleId,
      targetId,
      sourceVersion,
      match,
      grade,
    }))
}

/** A word counts by how few entries hold it, and a single character for less than a word. */
function weightOf({ text }: QueryWord, share: number): number {
  return Math.log(1 + 1 / share) * (text.length === 1 ? 0.4 : 1)
}

function selectKeys(db: ReadableDatabase, { text, stem }: QueryWord): number[] {
  const beginning = (stem ?? text).replace(/(?<=..)y$/, '')
  // The index folds neither full width nor the dotted capital of Turkish, whose small form is two characters.
  const forms = new Set([beginning, fullWidth(beginning), beginning.replaceAll('i\u0307', 'İ')])
  if (Array.from(beginning).length >= trigramLength) {
    const phrases = [...forms].map(
      (form) => `"${Array.from(form).slice(0, longestIndexedPhrase).join('').replaceAll('"', '""')}"`,
    )
    return db.values(
      'select rowid from reading_memory_evidence_fts where reading_memory_evidence_fts match ?',
      phrases.join(' OR '),
    )
  }
  return [...forms].flatMap((form) => selectKeysOfShort(db, form))
}

/** One or two characters: the trigrams that begin with them, or the end of a text. */
function selectKeysOfShort(db: ReadableDatabase, text: string): number[] {
  // A short word of an alphabet is no beginning of a longer one.
  const ranges = /^[a-z]+$/.test(text)
    ? [
        [text, `${text}a`],
        [`${text}{`, `${text}\u{10ffff}`],
      ]
    : [[text, `${text}\u{10ffff}`]]
  const ending = 'lower(substr(search_text, -2))'
  return [
    ...ranges.flatMap((range) =>
      db.values<number>(
        'select doc from reading_memory_evidence_trigrams where term >= ? and term < ?',
        ...range,
      ),
    ),
    ...db.values<number>(
      `select fts_key from reading_memory_evidence_entries where ${text.length === 2 ? `${ending} = ?` : `instr(${ending}, ?)`}`,
      text,
    ),
  ]
}

function fullWidth(text: string): string {
  return text.replaceAll(/[!-~]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) + 0xfee0))
}

function scopeTest(db: ReadableDatabase, scope: ReadingMemoryScope): (key: number) => boolean {
  if (scope.kind === 'library') return () => true
  const { sql, values } = scopeArticleFilter(scope, 'entry')
  const keys = new Set(
    db.values<number>(`select fts_key from reading_memory_evidence_entries e where ${sql}`, ...values),
  )
  return (key) => keys.has(key)
}

/** Those that still stand for their thread, as far as the projection knows. */
function selectCurrent(db: ReadableDatabase, keys: number[]): RatedCandidate[] {
  return db.all(
    `select e.id, e.article_id as articleId, e.target_id as targetId, e.source_version as sourceVersion,
       e.search_text as searchText, e.is_judgment as isJudgment, e.is_user_authored as isUserAuthored,
       e.source_updated_at as updatedAt,
       iif(e.is_judgment, null, (select anchor ->> 'exact' from annotations where id = e.target_id)) as quote
     from json_each(?) listed cross join reading_memory_evidence_entries e on e.fts_key = listed.value
     cross join reading_memory_evidence_receipts r on r.target_type = e.target_type and r.target_id = e.target_id
       and r.article_id = e.article_id and r.source_version = e.source_version
       and r.projector_version = e.projector_version
     left join reading_memory_projection_jobs j on j.target_type = e.target_type and j.target_id = e.target_id
     where j.target_id is null or (j.operation = 'upsert' and j.source_version = e.source_version)`,
    JSON.stringify(keys),
  )
}
