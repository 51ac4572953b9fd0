import type { articleTranslations, articleTranslationSegments } from '#main/db/schema.ts'
import { definedFields } from '#shared/defined-fields.ts'
import { memberOf } from '#shared/runtime-guards.ts'
import {
  articleTranslationStatuses,
  type ArticleTranslation,
  type ArticleTranslationSegment,
} from '#shared/sources/translation.ts'
import { optionalText } from '#shared/stored-fields.ts'

type SegmentRow = typeof articleTranslationSegments.$inferSelect

const normalizeArticleTranslationStatus = (value: unknown) =>
  memberOf(articleTranslationStatuses, value) ?? 'idle'

export function rowToArticleTranslation(
  row: typeof articleTranslations.$inferSelect,
  segmentRows: readonly SegmentRow[],
): ArticleTranslation {
  return definedFields({
    ...row,
    providerId: optionalText(row.providerId),
    providerName: optionalText(row.providerName),
    modelName: optionalText(row.modelName),
    status: normalizeArticleTranslationStatus(row.status),
    error: optionalText(row.error),
    segments: segmentRows.map(rowToArticleTranslationSegment),
  })
}

export function rowToArticleTranslationSegment({
  orderIndex,
  ...row
}: SegmentRow): ArticleTranslationSegment {
  return definedFields({
    ...row,
    translatedText: optionalText(row.translatedText),
    status: normalizeArticleTranslationStatus(row.status),
    error: optionalText(row.error),
    order: orderIndex,
  })
}
