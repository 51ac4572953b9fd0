/**
 * Returns the first text that can be a name, without the words around it:
 *
 *     Written by Ann Lee | Harbour Post    gives  Ann Lee
 *     文／李安 图／王五                      gives  李安
 *     3 comments                           gives  nothing
 *
 * No byline is better than a wrong one.
 */
export function firstPlausibleName(texts: string[]): string | undefined {
  return texts
    .map((text) =>
      withoutLabel(text).replace(NEXT_ROLE, '').replace(NEXT_FIELD, '').replace(TEXT_AFTER_NAME, ''),
    )
    .find((text) => !NOT_A_NAME.test(text))
}

/** Removes the label before a name: "Written by Ann Lee", "Author: Ann Lee". */
export const withoutLabel = (text: string): string => text.replace(LABEL_BEFORE_NAME, '')

const LABEL_BEFORE_NAME = new RegExp(
  `^(?:${[
    // Any label with a colon, such as "Текст:", but not one that announces something else, such as "Photo:".
    // `NEXT_FIELD` then removes the Chinese ones, with all that follows them.
    '(?!https?|来源|來源|编辑|责|发布|时间|日期|浏览|阅读|点击|source|quelle|photo|foto)\\p{L}[\\p{L}\\s]{0,20}[:：]\\s?',
    // "文／李安", "作者 | 李安"
    '(?:本文)?(?:文字?|[图圖]文|作者|著者|撰[文稿]|采[写寫访訪])\\s?[/／|｜丨]\\s?',
    // "本报记者 李安" ("our reporter Li An")
    '本[报報刊网網]记者\\s?',
    // "By Ann Lee", "Posted by Ann Lee", "Verfasst von Ann Lee". The space may be missing, and
    // the "by" may be there twice: "ByAnn Lee", "ByBy Ann Lee".
    '(?:(?:written|added|submitted|reported|opened|post(?:ed)?|published|edited|reviewed|recipe|post author|(?:view )?all posts|verfasst|geschrieben|erstellt|eingestellt|veröffentlicht|publié|écrit|escrito|publicado)\\s?)?(?:by|von|par|por){1,2}(?:\\s|(?-i:(?<=\\p{Ll})(?=\\p{Lu})))',
  ].join('|')})`,
  'iu',
)

/** The next person's role after the writer's name: "图/王五" (pictures) or "编辑 | 王五" (editor). */
const NEXT_ROLE =
  /(?<![\s,，、/／|｜丨])[\s,，、/／|｜丨]+(?:文字?|撰[文稿]|采[写寫访訪]|[图圖][片文]?|[摄攝]影|(?:[责責]任)?[编編][辑輯译譯]|[责責][编編]|[翻编編]?[译譯]者?|校[对對]|[设設][计計]|排版|[审審]核|[来來]源)\s?[/／|｜丨:：].*/

/** The next field of the line: "| Harbour Post", "» Fri Mar 03", "来源：港口网" (source). */
const NEXT_FIELD =
  /(?<!\s)\s*(?:[|｜»]|(?:来源|來源|(?:责任)?编辑|责编|(?:发布)?(?:时间|日期)|浏览|阅读|点击)\s?[:：]).*/

/** "Show all posts", the author's address, or the "on" before a date that is already removed. */
const TEXT_AFTER_NAME = /\s?のすべての投稿を表示$|\s[-–|]\shttps?:\S*$|\s(?:on|am|le|el)$/i

const NOT_A_NAME = new RegExp(
  [
    // Texts without letters, leftovers of a line, dates and times.
    '^\\P{L}*$|^[,;|]|\\d{4}|\\d:\\d\\d',
    // A counter, the time since posting, or a button beside the name.
    '\\d ?(?:min(?:ute)?s?|hours?|days?|views?|comments?)\\b|\\d ?(?:分钟|小时|天)前|^(?:阅读|浏览|评论)\\W*\\d|^(?:关注|follow)$',
    // A template's placeholder that was never replaced, or "editor of this site".
    '[{}<>$%=]|\\[[!#@a-z]|^[a-z]+[._][a-z._]*(?:name|author)$',
    '^#.*#$|^your ?name$|^name, |^(?:本站|网站)(?:编辑|原创)?$',
    // An address.
    '^https?:|^www\\.|^\\S+\\.(?:com|net|org|cn|fr|es|de|uk|jp)(?:/\\S*)?$',
    // A "red envelope": a gift of money for followers.
    '红包',
    // The name under which forums post advertisements.
    '^(?:sponsored content|gesponserte inhalte|contenu sponsorisé|contenido patrocinado)$',
    // A Chinese or Japanese sentence, such as a motto.
    '[\\p{Script=Han}\\p{Script=Hiragana}][!！?？。]$',
    // A label without a name, a default value, or an agency for pictures.
    '^(?:by|authors?|(?:author|user) ?name|name|null|undefined|none|false|true|unknown|anonymous|anónimo|no author|shutterstock|getty images|default|publisher|admin(?:istrator)?|autor(?:in)?|auteur|autore|автор|n/a|作者|佚名|未知|不详|管理员|原创)[:：]?$',
  ].join('|'),
  'iu',
)

/** Whether each name in a list such as "Ann Lee, Bo Li" has at least two words. */
export const areFullNames = (names: string): boolean =>
  names.split(', ').every((name) => /^\p{Lu}[\p{L}.'’-]*(?:\s[\p{L}.'’-]+){1,4}$/u.test(name))

/** Turns "Lee, Ann", as libraries and journals write it, into "Ann Lee". Keeps credentials: "Bo Li, PhD". */
export const toSpokenOrder = (name: string): string =>
  name
    .trim()
    .replace(/^([^,]+),\s*([^,]+?)(?:,\s*((?:jr|sr)\.?|[iv]+))?$/i, (whole, last, first, suffix = '') =>
      CREDENTIAL.test(first) ? whole : `${first} ${last} ${suffix}`.trim(),
    )

/** "PhD", "M.D.", "Jr.", "III" */
const CREDENTIAL = /^(?:(?:ph\.?|m\.?|b\.?|r\.?|j\.?)\s?\w\.?|esq\.?|jr\.?|sr\.?|[iv]+)$/i
