import { t } from '#renderer/app/texts/i18n.ts'

const NUMBER = '#'
const keyOf = (articleId: string) => `varelith.pdfPageHeader.${articleId}`

export const hasKeptPageHeader = (articleId: string) => localStorage.getItem(keyOf(articleId)) !== null

/**
 * The line above each page in a file's whole text. It stays in the language that it was first written in: the agents
 * cite passages by their offsets, which another wording would shift.
 */
export function pageHeaderOf(articleId: string): (page: number) => string {
  const header = localStorage.getItem(keyOf(articleId)) ?? t('pdfReader.pageLabel', { page: NUMBER })
  try {
    localStorage.setItem(keyOf(articleId), header)
  } catch (error) {
    console.warn('[pdf] the page header could not be kept', error)
  }
  return (page) => header.replace(NUMBER, String(page))
}
