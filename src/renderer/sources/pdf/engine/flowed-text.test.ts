import { expect, it } from 'vitest'
import { flowPrintedText } from './flowed-text.ts'

it.each([
  ['raises ques\ufffetions and ans-\r\nwers none', 'raises questions and answers none'],
  [
    'a well\ufffeknown Franco\ufffeGerman state-of\ufffethe-art',
    'a well-known Franco-German state-of-the-art',
  ],
  ['by e-mail or e\ufffemail', 'by e-mail or e-mail'],
  [
    'Title\r\nThe garden lay under \r\nsnow in the month of\r\nMay.\r\nThen came the thaw',
    'Title\nThe garden lay under snow in the month of May.\nThen came the thaw',
  ],
  ['We need these three\r\n• bread and butter\r\n• salt', 'We need these three\n• bread and butter\n• salt'],
  ['Chapter one . . . 12\r\nChapter two . . . 19', 'Chapter one . . . 12\nChapter two . . . 19'],
  [
    'Short Title\r\nAda Quill\r\nWhoever reads with a pencil in one hand\r\nI call a reader. Not\r\nWilliam, of course, who reads with both\r\nhands on the book.',
    'Short Title\nAda Quill\nWhoever reads with a pencil in one hand I call a reader. Not\nWilliam, of course, who reads with both hands on the book.',
  ],
  ['第一章\r\n划线是一种很便宜\r\n的努力。', '第一章\n划线是一种很便宜的努力。'],
  ['吾\r\n輩\r\nは\r\n猫\r\n。', '吾輩は猫。'],
])('%j reads as its sentences did', (printed, text) => {
  const flowed = flowPrintedText(printed)
  expect(flowed.text).toBe(text)
  expect(printed.length - flowed.omitted.size).toBe(text.length)
})
