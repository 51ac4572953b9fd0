import type { UiLanguage } from '#shared/settings-types.ts'
import type { ExtractedPage } from './extract/extract-page.ts'

/** Closes an article of which the site keeps the rest for subscribers, or elsewhere. */
export function missingTextNote(
  { declared, found }: NonNullable<ExtractedPage['missing']>,
  language: UiLanguage,
): string {
  const [all, here] = [declared, found].map((count) => count.toLocaleString(language))
  const note = {
    en: `This may not be the whole text: the page counts ${all} words, and gave ${here}.`,
    'zh-CN': `本文可能不完整：网页标注共 ${all} 字，此处仅有 ${here} 字。`,
    ja: `本文がすべてではない可能性があります（ページの記載は ${all} 語、読めたのは ${here} 語）。`,
  }[language]
  return `<hr><p><small>${note}</small></p>`
}
