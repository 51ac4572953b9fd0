import { expect, it, onTestFinished, vi } from 'vitest'
import { draftAt, forgetDrafts } from './drafts.ts'

it('where the browser keeps nothing for its pages, there are no drafts, and nothing fails', () => {
  const refusal = vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('Access is denied', 'SecurityError')
  })
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  onTestFinished(() => refusal.mockRestore())

  const draft = draftAt({ articleId: 'a' }, 'thought')
  expect(draft.write('unsent')).toBe(false)
  expect(draft.read()).toBeNull()
  draft.remove()
  forgetDrafts('a')
})
