import { afterAll, beforeAll, expect, test } from 'vitest'
import { createPageRenderer } from '#shell/render-page.ts'
import { requireBrowser } from './support/bare-shell.ts'
import { startWebSite } from './support/web-site.ts'
import type { WebSite } from './support/web-site.ts'

const renderer = createPageRenderer(requireBrowser())
const never = new AbortController().signal
const requested: string[] = []
let site: WebSite

const pages: Record<string, string> = {
  '/article': `<body><script>
    alert('Subscribe!')
    requestAnimationFrame(() => setTimeout(() => document.body.append('Painted for ' + navigator.userAgent), 300))
  </script>`,
  '/huge': `<body>Text<script>document.body.dataset.filler = 'x'.repeat(6e6)</script>`,
}

beforeAll(async () => {
  site = await startWebSite(({ url = '' }, response) => {
    requested.push(url)
    if (url.startsWith('/to/')) response.writeHead(302, { location: url.slice('/to'.length) }).end()
    else if (url !== '/silent') response.end(pages[url])
  })
})

afterAll(async () => {
  await renderer.stop()
  site[Symbol.dispose]()
})

test('gives the document that scripts leave, at the address that redirects lead to', async () => {
  const { url, html } = await renderer.render(`${site.url}/to/article`, never)
  expect(url).toBe(`${site.url}/article`)
  expect(html).toContain('Painted for Mozilla')
  expect(html).not.toContain('Headless')
})

test('a refused address is never asked for, also behind a redirect', async () => {
  function checkAddress(url: string): void {
    if (url === `${site.url}/private`) throw new Error('Not there')
  }
  await expect(renderer.render(`${site.url}/to/private`, never, { checkAddress })).rejects.toThrow(
    'Not there',
  )
  expect(requested).not.toContain('/private')
})

test('a cancelled page makes way for the next, which is too large', async () => {
  const cancel = new AbortController()
  const silent = renderer.render(`${site.url}/silent`, cancel.signal)
  await expect.poll(() => requested, { timeout: 15_000 }).toContain('/silent')
  cancel.abort()

  await expect(silent).rejects.toMatchObject({ name: 'AbortError' })
  await expect(renderer.render(`${site.url}/huge`, never)).rejects.toMatchObject({ reason: 'too-large' })
})
