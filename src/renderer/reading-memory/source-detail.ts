import { t } from '#renderer/app/texts/i18n.ts'
import type { ArticleSourceType } from '#shared/sources/article-types.ts'

export function sourceDetail(type: ArticleSourceType, byline: string | undefined): string {
  return [t(`library.sources.${type}Short`), byline].filter(Boolean).join(' · ')
}
