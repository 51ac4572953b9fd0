import { expect, it } from 'vitest'
import { agent, agentRef, annotation, comment, NOON, quoteAt, reader } from '#core/reader/test-records.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { WeReadBookDetail } from '#shared/sources/weread.ts'
import { sanitizeMarkdownFileName } from './file-name.ts'
import { formatArticleNotesMarkdown, formatDistillationMarkdown } from './notes-markdown.ts'
import { formatWeReadBookMarkdown } from './weread-markdown.ts'

const article: Article = {
  id: 'article',
  sourceType: 'web',
  url: 'https://e.org/a?from=feed',
  canonicalUrl: 'https://e.org/a',
  title: ' Tides ',
  byline: 'Bo',
  annotations: [],
  createdAt: NOON,
  updatedAt: NOON,
}

it('exports highlights in reading order with published distillations and threads, oldest first', () => {
  const annotations = [
    annotation({ anchor: quoteAt(9, 'last'), distillation: { status: 'unpublished', content: 'draft' } }),
    annotation({ anchor: quoteAt(5, ' '), comments: [comment('blank', { content: ' ' })] }),
    annotation({
      anchor: quoteAt(0, '*one*\r\n\n[two]'),
      distillation: { status: 'published', content: 'The **gist** [of it](#passage:0-5), `[a](#b)`' },
      comments: [
        comment('newer', { createdAt: '2026-04-01' }),
        comment('root', { content: 'Vec<T>\n\n```\nopen' }),
        comment('deep', { replyTo: 'reply', createdAt: '2026-05-02' }),
        comment('reply', { replyTo: 'root', createdAt: '2026-05-01', author: agentRef }),
      ],
    }),
  ]
  const labels = { author: 'Author', source: undefined }
  const [code, fence] = ['`[a](#b)`', '```']
  expect(
    formatArticleNotesMarkdown({
      article: { ...article, annotations },
      userProfile: reader,
      agents: [agent],
      labels,
    }),
  ).toBe(String.raw`# Tides

- Author: Bo
- 来源: https://e.org/a

> \*one\*
>
> \[two\]

### 沉淀

The **gist** of it, ${code}

- **Ada**:

  Vec&#60;T>

  ${fence}
  open
  ${fence}
  - **林知** (AI):

    reply
  - **Ada**:

    deep
- **Ada**:

  newer

---

> last
`)
})

it.each([
  ['Use `<b>` and ![a](https://e.org/p), or 1 < 2', 'Use `<b>` and &#33;[a](https://e.org/p), or 1 < 2'],
  ['https://e.org/\\<img src=x>', 'https://e.org/&#60;img src=x>'],
  ['`npm i @a/b` `<b>` <https://e.org/a>', '`npm i @a/b` `<b>` <https://e.org/a>'],
  ['e@e.org`a`<img src=x>`', 'e@e.org&#96;a&#96;&#60;img src=x>&#96;'],
  ['`a\n`<img src=x>`', '&#96;a\n`<img src=x>`'],
  ['https://e.org/`a\n`<img src=x>`', 'https://e.org/&#96;a\n`<img src=x>`'],
  ['|`a|<img src=x>`', '|&#96;a|&#60;img src=x>&#96;'],
  ['1. a\n  ```js\n  "````"\n  <img src=x>', '1. a\n`````js\n"````"\n<img src=x>\n`````'],
  ['```py\n    ```\n    <b>\n```\n<b>', '````py\n    ```\n    <b>\n````\n&#60;b>'],
  ['[todo]: call\n- [1]: a [b]: c', '\\[todo]: call\n- \\[1]: a [b]: c'],
  ['`<img src=x>`{=html} {a: 1}', '`<img src=x>`&#123;=html} {a: 1}'],
  ['# a {style="b"}\n```{=html}\n<img src=x>\n```', '# a &#123;style="b"}\n```html\n<img src=x>\n```'],
  ['a{style="b"} _a_{style=b} f{x=1} $x_{max=3}$', 'a&#123;style="b"} _a_&#123;style=b} f{x=1} $x_{max=3}$'],
  ['a_{onclick=b} {c="\'}" onclick=b} {on = 1}', 'a_&#123;onclick=b} &#123;c="\'}" onclick=b} {on = 1}'],
  ['```{r, echo=FALSE}\na<b\n```\n```c++ {1}\n```', '```r\na<b\n```\n```c++\n```'],
  ['$a<b$, `$a<b$`, $1<b or $2\n$$\na<b\n$$\na<b', '$a< b$, `$a<b$`, $1&#60;b or $2\n$$\na< b\n$$\na&#60;b'],
  [
    '```mermaid\na@{ img: "b" }\n```\n```mermaid\na-->b\n```',
    '```\na@{ img: "b" }\n```\n```mermaid\na-->b\n```',
  ],
  ['a\n\n---\ncss: b\n---\n\nc', 'a\n\n----\ncss: b\n---\n\nc'],
  ['[a](javascript:b) [c](d.md)', '[a&#93;(javascript:b) [c](d.md)'],
  ['~~~\n```\n~~~\n<img src=x>', '&#126;~~\n```\n~~~\n<img src=x>\n```'],
])('lets no picture and no HTML into a file with the answer %j', (answer, exported) => {
  const title = 'T\n```<img src=x>'
  expect(formatDistillationMarkdown({ articleTitle: title, quote: 'q', content: answer })).toBe(
    `# T &#96;&#96;&#96;&#60;img src=x>\n\n> q\n\n${exported}\n`,
  )
})

it('shows titles, names and indented quotes as they are', () => {
  const title = 'M*A*S*H, `__x__` and __init__ at https://e.org/__a__: snake_case, 2 * 3, [a](b)'
  const annotations = [
    annotation({ anchor: quoteAt(0, '    f()\n\n\t\ty\n    z'), comments: [comment('c')] }),
  ]
  const userProfile = { ...reader, nickname: '*Ada* <a>' }
  const item: Article = { ...article, sourceType: 'text', title, byline: '', annotations }
  expect(formatArticleNotesMarkdown({ article: item, userProfile })).toBe(
    String.raw`# M\*A\*S\*H, ${'`__x__`'} and \_\_init\_\_ at https://e.org/__a__: snake_case, 2 * 3, \[a](b)

>    f\(\)
>
>    y
>     z

- **\*Ada\* &#60;a>**:

  c
`,
  )
})

it("names a PDF's own author and no source", () => {
  const pdf = { metadata: { fileName: 'a.pdf', fileSize: 1, pageCount: 1, author: ' Cy ' } }
  const item: Article = { ...article, sourceType: 'pdf', title: ' ', byline: ' ', pdf }
  expect(formatArticleNotesMarkdown({ article: item, userProfile: reader })).toBe(
    '# 未命名文章\n\n- 作者: Cy\n',
  )
})

it('exports a distillation below its quote', () => {
  const sourceUrl = 'https://[::1]/?![a](b){style=c}'
  expect(formatDistillationMarkdown({ articleTitle: 'T', sourceUrl, quote: 'q', content: '*c*' })).toBe(
    '# T\n\n- 来源: https://[::1]/?!%5Ba](b)%7Bstyle=c}\n\n> q\n\n*c*\n',
  )
})

it('exports WeRead notes by chapter and passage, and loses no highlight that lacks a range', () => {
  const note = { bookId: 'b', createTime: 1 }
  const detail: WeReadBookDetail = {
    book: {
      bookId: 'b',
      title: 'B',
      reviewCount: 0,
      noteCount: 0,
      bookmarkCount: 0,
      readingProgress: 0,
      updatedAt: NOON,
    },
    chapters: [
      { chapterUid: 1, chapterIdx: 2, title: ' ', level: 1 },
      { chapterUid: 2, chapterIdx: 1, title: 'Opening', level: 1 },
      { chapterUid: 3, chapterIdx: 3, title: 'Without notes', level: 1 },
    ],
    highlights: [
      { ...note, chapterUid: 1, markText: 'loose one' },
      { ...note, chapterUid: 1, markText: 'loose two' },
      { ...note, chapterUid: 2, range: '100-110', markText: 'later' },
      { ...note, chapterUid: 2, range: '20-30', markText: 'earlier' },
    ],
    thoughts: [
      { ...note, reviewId: 'r1', content: 'on the book' },
      { ...note, reviewId: 'r2', chapterUid: 9, chapterName: 'Extra', abstract: 'seen', content: 'hm' },
      { ...note, reviewId: 'r3', chapterUid: 2, range: '20-30', content: 'two\n<title>' },
    ],
  }
  expect(formatWeReadBookMarkdown({ detail }).split('\n\n')).toEqual(
    [
      ['# B', '## Opening', '> earlier', '- two\n  &#60;title>', '> later'],
      ['## 第 1 章', '> loose one', '> loose two'],
      ['## Extra', '> seen', '- hm'],
      ['## 其他想法', '- on the book\n'],
    ].flat(),
  )
})

it.each([
  ['Notes.MD', 'Notes.md'],
  ['../a/b:\0 "c"?', 'a b c.md'],
  ['. . /:* ..', 'notes.md'],
  ['x'.repeat(100), `${'x'.repeat(80)}.md`],
  [`${'x'.repeat(79)}😀`, `${'x'.repeat(79)}.md`],
  [`${'x'.repeat(79)}. More`, `${'x'.repeat(79)}.md`],
])('makes a file name of %j that a second pass keeps', (title, name) => {
  expect(sanitizeMarkdownFileName(title)).toBe(name)
  expect(sanitizeMarkdownFileName(name)).toBe(name)
})
