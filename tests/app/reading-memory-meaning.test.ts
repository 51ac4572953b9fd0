import { expect, it } from 'vitest'
import { appPath } from '#main/app/paths.ts'
import { libraryScope } from '#shared/reading-memory-search.ts'
import { installTestModel } from '#tests/fixtures/embedding-model.ts'
import { makeThought } from '#tests/fixtures/evidence.ts'
import { storeArticles, webArticle } from '#tests/fixtures/web-articles.ts'
import { showLibraryInEnglish } from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication({ entry: appPath('tests/app/support/test-model-main.ts') })
installTestModel(app.userData)
storeArticles(app.userData, [
  webArticle('Essay', '<p>Text</p>', [makeThought('a', 'Haste harms the reader')]),
])

it('with the local model, a whole question finds a thought that does not contain it', async () => {
  await showLibraryInEnglish(app)
  await expect
    .poll(() => app.desktop.readingMemory.library.context({ scope: libraryScope }), { timeout: 45_000 })
    .toMatchObject({ semantic: { state: 'available', coverage: { indexedEntryCount: 2 } } })
  await app.button('Reading memory').click()
  await app.page.getByRole('tab', { name: 'Ask library' }).click()
  await app.page.getByText('2 / 2 entries · Searchable').waitFor()
  await app.page.getByRole('textbox').fill('Does haste do the reader any harm?')
  await app.button('Ask library').click()

  await app.page.getByText('Keyword and semantic candidates').waitFor()
  expect(await app.page.getByRole('article').first().textContent()).toContain('Haste harms the reader')
  expect(await app.button('Download local model').count()).toBe(0)
})
