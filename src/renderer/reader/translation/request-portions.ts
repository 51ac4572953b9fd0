import {
  MAX_TRANSLATION_REQUEST_BLOCKS,
  type ArticleTranslationRequest,
} from '#shared/sources/translation.ts'

/** A long chapter has more paragraphs than one request may carry. Each portion adds to the same translation. */
export function requestPortions(request: ArticleTranslationRequest): ArticleTranslationRequest[] {
  const { sourceBlocks = [], sourceBlockIds } = request
  if (sourceBlocks.length <= MAX_TRANSLATION_REQUEST_BLOCKS) return [request]
  const chosen = sourceBlockIds && new Set(sourceBlockIds)
  const portions = Map.groupBy(sourceBlocks, (_, index) => Math.floor(index / MAX_TRANSLATION_REQUEST_BLOCKS))
  return [...portions.values()].flatMap((blocks) => {
    // By name, or the translation that the portion before has finished would count as done.
    const ids = blocks.map(({ id }) => id).filter((id) => chosen?.has(id) ?? true)
    return ids.length > 0 ? { ...request, sourceBlocks: blocks, sourceBlockIds: ids } : []
  })
}
