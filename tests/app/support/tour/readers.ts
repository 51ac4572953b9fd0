import type { ModelServer } from '#tests/fixtures/model-server.ts'
import { bookBody } from '../ebook.ts'
import { selectText } from '../reader.ts'
import { REFUSAL, translator } from '../translation.ts'
import type { Guide, TourScreens } from './guide.ts'
import { openFromShelf } from './library.ts'

export async function* readers(guide: Guide, models: ModelServer): TourScreens {
  const { page, dialog, menu, named, text, press, choose, screen, overlay } = guide
  const select = () => selectText(page.locator('.reader-article-body'), 'Paragraph 0 opens')

  await openFromShelf(guide, 'Essay')
  yield screen('article', '.reader-note')
  await press('Open highlight actions')
  yield screen('note menu', menu)
  await choose('Edit thought')
  yield* overlay('thought editor', page.locator('.reader-note textarea'))
  await select()
  yield screen('selection')
  await press('Find related')
  await named('button', 'Search again').and(page.locator(':enabled:not([aria-disabled="true"])')).waitFor()
  yield* overlay('related notes')
  await select()
  await page.keyboard.press('a')
  yield* overlay('composer', page.locator('.reader-composer'))
  await press('Reading appearance')
  yield* overlay('appearance')
  await press('Font size')
  yield* overlay('font size')
  await press('Search body')
  await page.keyboard.type('winter')
  yield* overlay('search', named('button', 'Close search'))
  await press('Toggle table of contents')
  yield screen('contents')
  await press('Toggle table of contents')

  await press('Open reader Q&A')
  yield screen('chat', '.reader-chat-panel')
  models.queue('It says that **attention** is a craft.')
  await named('textbox', 'Reader Q&A content').fill('What is this about?')
  await page.keyboard.press('Enter')
  yield screen('chat, answered', named('button', 'Copy answer'))
  await press('Collapse reader Q&A')

  models.fallback = translator((passage) => (passage.startsWith('Paragraph 1 ') ? REFUSAL : undefined))
  await named('button', 'Bilingual translation').press('Enter')
  yield screen('translation dialog', dialog)
  await press('Start translation')
  yield screen('translation', text('View failed paragraph'))
  await named('button', 'Hide translation').press('Enter')
  yield* overlay('translation menu', menu)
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
    yield screen(name, shown)
    await press(translate)
    await press('Start translation')
    yield screen(`${name}, translated`, translation.last())
    await press('Back to library')
  }
  models.reset()

  await openFromShelf(guide, '河流的记忆')
  yield screen('WeRead site, beside the notes', 'iframe.site-view')
  await press('Expand')
  yield screen('WeRead site', 'iframe.site-view')
  await press('Back to highlights and thoughts')
  await press('Close')
  yield screen('WeRead book', '.weread-book-body')
  await press('Back to library')
}
