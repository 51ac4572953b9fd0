import type { ModelServer } from '#tests/fixtures/model-server.ts'
import { bookBody } from '../ebook.ts'
import { selectText } from '../reader.ts'
import { REFUSAL, translator } from '../translation.ts'
import type { Guide, Sights } from './guide.ts'
import { openFromShelf } from './library.ts'

export async function* readers(guide: Guide, models: ModelServer): Sights {
  const { page, dialog, menu, named, text, press, choose, sight, glance } = guide
  const select = () => selectText(page.locator('.reader-article-body'), 'Paragraph 0 opens')

  await openFromShelf(guide, 'Essay')
  yield sight('article', '.reader-note')
  await press('Open highlight actions')
  yield sight('note menu', menu)
  await choose('Edit thought')
  yield* glance('thought editor', page.locator('.reader-note textarea'))
  await select()
  yield sight('selection')
  await press('Find related')
  await named('button', 'Search again').and(page.locator(':enabled:not([aria-disabled="true"])')).waitFor()
  yield* glance('related notes')
  await select()
  await page.keyboard.press('a')
  yield* glance('composer', page.locator('.reader-composer'))
  await press('Reading appearance')
  yield* glance('appearance')
  await press('Font size')
  yield* glance('font size')
  await press('Search body')
  await page.keyboard.type('winter')
  yield* glance('search', named('button', 'Close search'))
  await press('Toggle table of contents')
  yield sight('contents')
  await press('Toggle table of contents')

  await press('Open reader Q&A')
  yield sight('chat', '.reader-chat-panel')
  models.queue('It says that **attention** is a craft.')
  await named('textbox', 'Reader Q&A content').fill('What is this about?')
  await page.keyboard.press('Enter')
  yield sight('chat, answered', named('button', 'Copy answer'))
  await press('Collapse reader Q&A')

  models.fallback = translator((passage) => (passage.startsWith('Paragraph 1 ') ? REFUSAL : undefined))
  await named('button', 'Bilingual translation').press('Enter')
  yield sight('translation dialog', dialog)
  await press('Start translation')
  yield sight('translation', text('View failed paragraph'))
  await named('button', 'Hide translation').press('Enter')
  yield* glance('translation menu', menu)
  await press('Back to library')

  const books = [
    {
      name: 'ebook',
      title: 'Crossing',
      shown: '.ebook-page-stage.is-ready',
      translate: 'Translate current chapter',
      translation: bookBody(page).locator('.is-ready'),
    },
    {
      name: 'PDF',
      title: 'Tide tables',
      shown: '[data-pdfium-page-index] canvas[width]',
      translate: 'Translate current page',
      translation: page.locator('.pdfium-translation-block.is-ready'),
    },
  ]
  for (const { name, title, shown, translate, translation } of books) {
    await openFromShelf(guide, title)
    yield sight(name, shown)
    await press(translate)
    await press('Start translation')
    yield sight(`${name}, translated`, translation.last())
    await press('Back to library')
  }
  models.reset()

  await openFromShelf(guide, '河流的记忆')
  yield sight('WeRead site, beside the notes', 'iframe.site-view')
  await press('Expand')
  yield sight('WeRead site', 'iframe.site-view')
  await press('Back to highlights and thoughts')
  await press('Close')
  yield sight('WeRead book', '.weread-book-body')
  await press('Back to library')
}
