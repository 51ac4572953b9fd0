import type { Locator, Page } from 'playwright-core'
import { enResources } from '#renderer/app/texts/en.ts'
import { jaResources } from '#renderer/app/texts/ja.ts'
import { zhCNResources } from '#renderer/app/texts/zh-CN.ts'
import type { ThemeId } from '#renderer/app/theme/theme-preference.ts'
import type { UiLanguage } from '#shared/settings-types.ts'
import { makeEpub } from '#tests/fixtures/epub.ts'
import { makeComment } from '#tests/fixtures/library-records.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import {
  highlightOn,
  longText,
  paragraphOpening,
  storeArticles,
  webArticle,
} from '#tests/fixtures/web-articles.ts'
import { WEREAD_KEY } from '#tests/fixtures/weread-gateway.ts'
import type { Application } from './application.ts'
import { openDiscussion } from './discussion.ts'
import { openDistillation } from './distillation.ts'
import { connectModelServer } from './models.ts'
import { selectText, settled } from './reader.ts'

export interface Sight {
  name: string
  page: Page
}

const PIN = '2468'
const html = longText(12)
const ids = { articleId: 'Essay', annotationId: 'discussed' }

function flatten(tree: object, path = ''): [key: string, text: string][] {
  return Object.entries(tree).flatMap(([name, value]: [string, string | object]) =>
    typeof value === 'string' ? [[path + name, value]] : flatten(value, `${path}${name}.`),
  )
}

const texts = {
  en: new Map(flatten(enResources.app)),
  ja: new Map(flatten(jaResources.app)),
  'zh-CN': new Map(flatten(zhCNResources.app)),
}

export const textKeys = [...texts.en.keys()]

/** Matches what an English text is called in that language. */
function inLanguage(language: UiLanguage, english: string): RegExp {
  const names = textKeys.filter((key) => texts.en.get(key) === english).map((key) => texts[language].get(key))
  if (names.length === 0) throw new Error(`No text reads "${english}"`)
  return new RegExp(`^(${names.map((name = '') => RegExp.escape(name)).join('|')})$`)
}

/** Starts the application with something on every screen. Its environment must name a WeRead gateway. */
export async function startForTour(app: Application, models: { origin: string }): Promise<void> {
  const at = '2025-03-01T10:00:00.000Z'
  const comments = [
    makeComment('thought', { content: 'What we argue with stays.', createdAt: at }),
    makeComment('reply', { content: '争论过的才会留下。', replyTo: 'thought' }),
  ]
  const distillation = {
    status: 'published',
    content: 'Argue with it.',
    publishedAt: at,
    updatedAt: at,
  } as const
  storeArticles(app.userData, [
    webArticle(ids.articleId, html, [
      { ...highlightOn(html, paragraphOpening(1)), id: ids.annotationId, comments },
      { ...highlightOn(html, paragraphOpening(2)), distillation },
    ]),
  ])
  await app.start()
  const { article, weRead, appLock } = app.desktop
  await article.ebook.importFile({ data: makeEpub({ title: 'Crossing' }).buffer, fileName: 'a.epub' })
  await article.pdf.importFile({ data: makePdf({ title: 'Tide tables' }).buffer, fileName: 'a.pdf' })
  await weRead.saveSettings({ apiKey: WEREAD_KEY })
  await weRead.sync()
  await appLock.setPin({ pin: PIN, confirmPin: PIN })
  await appLock.setEnabled({ enabled: true })
  await connectModelServer(app, models)
}

/** Leads through every screen and window at its least size, and stops at each. */
export async function* tour(
  app: Application,
  uiLanguage: UiLanguage,
  themeId: ThemeId,
): AsyncGenerator<Sight> {
  const { page, desktop } = app
  const named = (role: Parameters<Page['getByRole']>[0], english: string) =>
    page.getByRole(role, { name: inLanguage(uiLanguage, english) }).first()
  const press = (english: string) => named('button', english).click()
  const escape = async () => {
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  async function sight(name: string, shown?: Locator | string, where = page): Promise<Sight> {
    await (typeof shown === 'string' ? where.locator(shown).first() : shown)?.waitFor()
    await where.locator('[aria-busy="true"]:visible').first().waitFor({ state: 'hidden' })
    await settled(where)
    return { name, page: where }
  }
  async function open(title: string) {
    await page
      .locator('.library-shelf-slot', { hasText: title })
      .getByRole('button', { name: title })
      .first()
      .press('Enter')
  }

  await desktop.store.saveSettings({ uiLanguage, themeId, developerModeEnabled: true })
  await app.resize(980, 700)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.reload()
  yield sight('library', '.library-shelf-slot')
  for (const entry of ['Add web article', 'Ebook file', 'Text file', 'New collection']) {
    await press('Add content')
    await named('menuitem', entry).click()
    yield sight(`add ${entry}`, page.getByRole('dialog'))
    await escape()
  }

  await open('Essay')
  yield sight('article', '.reader-note')
  await selectText(page.locator('.reader-article-body'), 'Paragraph 0 opens')
  yield sight('selection')
  await press('Find related')
  yield sight('related notes', '.reading-relations')
  await escape()
  await page.keyboard.press('q')
  yield sight('chat', '.reader-chat-panel')
  await press('Back to library')
  for (const [title, shown] of [
    ['Crossing', '.ebook-page-stage.is-ready'],
    ['Tide tables', '[data-pdfium-page-index] canvas'],
    ['河流的记忆', '.weread-book-body'],
  ] as const) {
    await open(title)
    yield sight(`reading ${title}`, shown)
    await press('Back to library')
  }

  for (const [name, openWindow, height] of [
    ['discussion', openDiscussion, 520],
    ['distillation', openDistillation, 560],
  ] as const) {
    const opened = await openWindow(app, ids)
    await opened.setViewportSize({ width: 720, height })
    yield sight(name, undefined, opened)
    await Promise.all([opened.waitForEvent('close'), opened.keyboard.press('Control+w').catch(() => {})])
  }

  for (const [screen, tabs] of [
    ['Reading memory', ['Distillations', 'Ask library', 'Reconsideration']],
    ['Stats', ['Local reading', 'WeRead', 'Assistant usage']],
  ] as const) {
    await press(screen)
    for (const tab of tabs) {
      await named('tab', tab).click()
      yield sight(`${screen} ${tab}`, named('tab', tab).and(page.locator('[aria-selected="true"]')))
    }
  }
  await press('Assistants')
  yield sight('assistants', '.agent-card')
  await press('Open profile settings')
  yield sight('profile', page.getByRole('dialog'))
  await escape()

  await press('Settings')
  const sections = page.locator('.settings-nav button')
  await sections.first().waitFor()
  for (const [index, section] of (await sections.all()).entries()) {
    await section.click()
    await page.mouse.move(900, 10)
    yield sight(
      `settings ${index + 1}`,
      page
        .getByRole('heading', { level: 1 })
        .or(page.getByRole('heading', { level: 2 }))
        .first(),
    )
  }
  await sections.nth(1).click()
  await page.locator('.provider-card.is-new').click()
  yield sight('provider', page.getByRole('dialog'))
  await escape()

  await page.keyboard.press('Control+l')
  yield sight('lock', named('button', 'Slide to unlock'))
  await desktop.appLock.unlock({ pin: PIN })
}
