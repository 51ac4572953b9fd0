import type { UiLanguage } from '#shared/settings-types.ts'
import type { ExtractedPage } from './extract/extract-page.ts'

/** Closes an article of which the site keeps the rest for subscribers, or elsewhere. */
export function missingTextNote(
  { declared, found }: NonNullable<ExtractedPage['missing']>,
  language: UiLanguage,
): string {
  const [all, here] = [declared, found].map((count) => count.toLocaleString(language))
  const note = {
    en: `The page gave only a part of this text: ${here} of the ${all} words that it counts.`,
    'zh-CN': `网页只提供了本文的一部分：其标注共 ${all} 字，此处仅有 ${here} 字。`,
    ja: `このページで読めたのは本文の一部だけです（記載 ${all} 語のうち ${here} 語）。`,
  }[language]
  return `<hr><p><em>${note}</em></p>`
}
