/** What the forms of a word begin with: their endings and, in Korean, the particles written with them, left out. */
export function wordStem(word: string): string {
  if (/\p{Script=Hangul}/u.test(word)) return koreanStem(word)
  if (/\p{Script=Cyrillic}/u.test(word)) return russianStem(word)
  if (/\p{Script=Arabic}/u.test(word)) return word.replace(arabicPrefixes, '').replace(arabicEndings, '')
  return englishStem(word)
}

// Longer ones first. A plural or a tense may leave a short word, the others only a long one.
const derivations =
  /(?<=.{4})(?:ational|ization|fulness|iveness|ingly|ation|ition|ness|ment|dom|ship|hood|able|ible|ance|ence|ally|ity|ion|ive|ant|ent|ful|ous|ism|ist|al|ly|er|or)$/
const inflections = /(?<=.{3})(?:ing|ed)$/

function englishStem(word: string): string {
  return word
    .replace(/(?<=..)ie[sd]$/, 'y')
    .replace(/(?<=...)(?<![sui])s$/, '')
    .replace(derivations, '')
    .replace(inflections, '')
    .replace(/(?<=.{3})e$|(?<=.{4})[iy]$|(?<=..)([^aeious])(?=\1$)/, '')
}

const russianEndings =
  /(?<=.{3})(?:[иь]?(?:ями|ях|ям|е[йвм]|[еюя])|а[мх]|ами|о[йвмею]|ы[йме]|и[йеми]|[иы](?:ми|х)|[ео](?:го|му)|[ауя]я|[ую]ю|ее|[аоуиыьй])$/
const russianTenses = /(?<=.{3})[аяиеую]{1,2}[лт]$/

function russianStem(word: string): string {
  return word
    .replace(/(?<=.{3})с[ья]$/, '')
    .replace(russianEndings, '')
    .replace(russianTenses, '')
}

const arabicPrefixes = /^[وف]?(?:[بك]?ال|لل)(?=.{3})/
const arabicEndings = /(?<=.{3})(?:ات|ان|ون|ين|ها|هم|نا|ية|[ةهيى])$/

// Compared letter by letter: which particles may follow depends on whether a syllable ends in a consonant.
const [afterConsonant, afterVowel] = [
  String.raw`(?<=[\u11a8-\u11c2a-z\d])`,
  String.raw`(?<=[\u1161-\u1175a-z\d])`,
]
const afterVowelOrL = String.raw`(?<=[\u1161-\u1175\u11afa-z\d])`
const afterTwoSyllables = String.raw`(?<=[\u1161-\u1175].{1,4}[\u1161-\u1175].{0,2})`
const koreanParticles = letterwise(
  `(?:${afterConsonant}(?:은|을|으로|이(?:란|라는|라고|나)?)|${afterVowel}(?:는|를|가|와|란|라는|라고)|${afterVowelOrL}로|` +
    `(?<=.)(?:에서|에게|한테|에|까지|부터|처럼|보다|마다)|${afterTwoSyllables}(?:과|의|도|만)){1,4}$`,
)
/** "To do" and "to become" make verbs of nouns. */
const koreanVerbs = letterwise(
  String.raw`${afterTwoSyllables}(?:(?:하|되)[\u11ab\u11af\u11b7\u11b8]?|해|했|돼|됐)(?![\u11a8-\u11c2])\p{Script=Hangul}{0,20}$`,
)

function letterwise(pattern: string): RegExp {
  return new RegExp(pattern.normalize('NFD'), 'u')
}

function koreanStem(word: string): string {
  const stem = word.normalize('NFD').replace(koreanParticles, '').replace(koreanVerbs, '').normalize()
  return /^[a-z]+$/.test(stem) ? englishStem(stem) : stem
}
