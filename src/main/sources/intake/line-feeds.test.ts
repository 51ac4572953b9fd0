import { expect, test } from 'vitest'
import { articleOf } from '#core/page/test-page.ts'
import { withLineFeeds } from './line-feeds.ts'

test.each([
  ['<div lang="ja"><h2>a</h2><p>b<br>c <em>d</em>e</p><hr><p>f</p></div>', 'a\nb\nc de\nf\n'],
  ['<ul><li>a<ol><li>b</li></ol></li><li><p>c</p></li></ul>', 'a\nb\nc\n'],
  ['<table><tbody><tr><th>a</th><td>b</td></tr><tr><td>c</td></tr></tbody></table>', 'a\nb\nc\n'],
  ['<pre><code>a\n\n&lt;/p&gt;</code></pre><p><picture>b</picture>c</p>', 'a\n\n</p>\nbc\n'],
])('%s reads as %j', (html, text) => {
  expect(articleOf(withLineFeeds(html)).textContent).toBe(text)
})
