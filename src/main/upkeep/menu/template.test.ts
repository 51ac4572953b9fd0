import { expect, test } from 'vitest'
import { menuActions } from '#shell/menu.ts'
import { buildAppMenuTemplate, menuResourceUrls } from './template.ts'

const addresses = { site: 'https://site.example', issues: null }
const options = { appName: 'Varelith', isPackaged: true, locale: 'en', platform: 'linux', addresses }

test.for([
  ['zh-TW', 'win32', '文件 编辑 显示 帮助', ''],
  ['ja-JP', 'linux', 'ファイル 編集 表示 ヘルプ', '/ja'],
  ['fr-FR', 'darwin', 'Varelith File Edit View Window Help', '/en'],
] as const)('in %s on %s the menus are %s', ([locale, platform, titles, prefix]) => {
  const system = { ...options, locale, platform }
  expect(
    buildAppMenuTemplate(system)
      .menus.map(({ label }) => label)
      .join(' '),
  ).toBe(titles)
  expect(menuResourceUrls(system)['open-help-docs']).toBe(`https://site.example${prefix}/docs/`)
})

test('a packaged build offers neither developer tools nor a link without an address', () => {
  const ids = menuActions(buildAppMenuTemplate(options).menus).map(({ id }) => id)
  expect(ids).toContain('open-release-notes')
  expect(ids.filter((id) => /reload|devTools|report-issue/i.test(id))).toEqual([])
})
