import { expect, it } from 'vitest'
import { readerPageTurnDirectionFromKeyboardEvent } from './reader-page-turn-keys.ts'

const plain = {
  key: 'ArrowRight',
  defaultPrevented: false,
  metaKey: false,
  ctrlKey: false,
  altKey: false,
  target: null,
}
const fieldOfAnotherFrame = Object.assign(new EventTarget(), { closest: () => ({}) })

it.each([
  [{}, 'right'],
  [{ key: 'ArrowLeft', target: new EventTarget() }, 'left'],
  [{ key: 'ArrowDown' }, null],
  [{ altKey: true }, null],
  [{ defaultPrevented: true }, null],
  [{ target: fieldOfAnotherFrame }, null],
])('turns the page for %o: %s', (fields, direction) => {
  expect(readerPageTurnDirectionFromKeyboardEvent({ ...plain, ...fields })).toBe(direction)
})
