import { expect, it } from 'vitest'
import { getMentionQuery } from '#core/reader/mentions.ts'
import type { ArticleStorePatch, DesktopStore } from '#shared/library.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { makeAnnotation, makeArticle } from '#tests/fixtures/library-records.ts'
import { bindAnnotationWindowArticle } from './article-binding.ts'
import { agentInstructionFromNote, insertMentionAtSelection } from './mention-text.ts'
import { openingOrigin } from './opening-origin.ts'

it.each([
  ['ask[]', 'ask @lin |'],
  ['ask[] now', 'ask @lin |now'],
  ['ask [them]now', 'ask @lin |now'],
  ['ask @l[]!', 'ask @lin |!'],
  ['[]', '@lin |'],
])('puts a mention into %j', (marked, expected) => {
  const [start, end, text] = [marked.indexOf('['), marked.indexOf(']') - 1, marked.replace(/[[\]]/g, '')]
  const { content, caretIndex } = insertMentionAtSelection(
    text,
    'lin',
    start,
    end,
    getMentionQuery(text, start),
  )
  expect(`${content.slice(0, caretIndex)}|${content.slice(caretIndex)}`).toBe(expected)
})

it.each([
  ['@lin  say\nmore', 'say more'],
  ['@lin @林(1) ', ''],
  ['为什么 @林(1)？', '为什么 ？'],
  ['me@lin @linda @other', 'me@lin @linda @other'],
])('takes the names out of %j', (note, instruction) => {
  expect(agentInstructionFromNote(note, [{ username: 'lin', nickname: '林(1)' }])).toBe(instruction)
})

it.each([
  [
    'animationSourceX=-900&animationSourceY=100&animationSourceWidth=0&animationSourceHeight=100',
    ['0%', '25%', '-42px', '-12px'],
  ],
  [
    'animationSourceX=left&animationSourceY=1&animationSourceWidth=1&animationSourceHeight=1',
    ['50%', '50%', '0px', '0px'],
  ],
  ['', ['50%', '50%', '0px', '0px']],
])('grows from %j', (search, expected) => {
  expect(Object.values(openingOrigin(new URLSearchParams(search), { width: 800, height: 600 }))).toEqual(
    expected,
  )
})

it('shows only the newest read of the article, and none that began before its own save', async () => {
  const reads: PromiseWithResolvers<Article | null>[] = []
  const shown: string[] = []
  let hear: (patch: ArticleStorePatch) => void
  const { noteOwnChange } = bindAnnotationWindowArticle(
    {
      app: { onReconnected: () => () => {} },
      store: { getState: async () => ({}) as DesktopStore },
      article: {
        getForReading: () => (reads[reads.length] = Promise.withResolvers()).promise,
        onPatched: (listener) => {
          hear = listener
          return () => {}
        },
      },
    },
    { articleId: 'a', annotationId: 'n' },
    {
      loaded: ({ article }) => shown.push(`loaded ${article.title}`),
      patched: ({ article }) => shown.push(article.title),
      missing: () => shown.push('missing'),
      failed: () => shown.push('failed'),
    },
  )
  const patch = (articleId = 'a') => hear({ type: 'article-delete', articleId })
  async function answer(index: number, annotations = [makeAnnotation('n')]) {
    reads[index]?.resolve(makeArticle('a', { title: `read ${index}`, annotations }))
    await new Promise((resolve) => setTimeout(resolve))
  }

  patch('other')
  patch()
  await answer(1)
  await answer(0)
  patch()
  noteOwnChange()
  await answer(3)
  await answer(2)
  patch()
  await answer(4, [])
  expect(shown).toEqual(['loaded read 1', 'read 3', 'missing'])
})
