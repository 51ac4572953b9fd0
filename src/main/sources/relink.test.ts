import { expect, test } from 'vitest'
import { readDatabaseLifecycle } from '#main/db/connection.ts'
import { freshLibraryPerTest } from '#tests/fixtures/database.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { importPdfFile } from './file-imports.ts'
import { relinkArticleSourceWithDialog } from './relink.ts'

freshLibraryPerTest()

test('an open dialog holds no lease, which long saves would wait for', { timeout: 30_000 }, async () => {
  const { article } = await importPdfFile({ data: makePdf(), fileName: 'paper.pdf' })
  let leases: number | undefined
  await relinkArticleSourceWithDialog(article.id, {
    openFile: async () => ((leases = readDatabaseLifecycle().leases), null),
  })
  expect(leases).toBe(0)
})
