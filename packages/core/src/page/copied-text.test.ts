import { expect, test } from 'vitest'
import { copiedText } from './copied-text.ts'
import { articleOf, pageDocument } from './test-page.ts'
import { rangeFromOffsets } from './text-offsets.ts'

test.for([
  ['<p>One  <b>bold</b>\n word.</p><p>Two</p>', 'One bold word.\n\nTwo'],
  ['<p>One</p>\n  <ul>\n<li>a</li><li>b\n</li></ul>', 'One\n\na\nb'],
  ['<p>verse<br>verse <br> <i>verse</i></p>', 'verse\nverse\nverse'],
  ['<p>So</p><pre>  if a:\n\n    <b>b</b>(  c)\n</pre><p>ends.</p>', 'So\n\n  if a:\n\n    b(  c)\n\nends.'],
  [
    '<p>if a:<br>&nbsp; b()<br>&nbsp;&nbsp;<b>c()</b></p><p>&nbsp;</p><div>&nbsp;<i>d</i>&nbsp;e</div>',
    'if a:\n  b()\n  c()\n\n d e',
  ],
  ['<table><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>', 'a\tb\nc\td'],
  [
    '<p>hy\u00adphen <ruby>漢<rt>かん</rt></ruby></p><p data-reader-translation="x">一</p><p>Two</p>',
    'hyphen 漢\n\nTwo',
  ],
] as const)('%s is copied with its lines', ([html, text]) => {
  const article = articleOf(html)
  const range = pageDocument.createRange()
  range.selectNodeContents(article)
  expect(copiedText(range)).toBe(text)
})

test('only what is selected is copied, also of code', () => {
  const article = articleOf('<p>One</p><pre>a\n  b\n  c</pre>')
  const range = rangeFromOffsets(article, 3, 8)
  expect(range && copiedText(range)).toBe('a\n  b')
})
