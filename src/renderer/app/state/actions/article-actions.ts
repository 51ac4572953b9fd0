import { useMemo } from 'react'
import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import { forgetDrafts } from '#renderer/app/state/drafts.ts'
import type { ArticleStorePatch } from '#shared/library.ts'
import type { ArticleMetadataInput } from '#shared/sources/article-types.ts'
import { createImportActions } from './import-actions.ts'

export type ArticleActions = ReturnType<typeof createArticleActions>

export function useArticleActions(): ArticleActions {
  const receive = useDesktopStore((state) => state.receiveArticlePatch)
  return useMemo(() => createArticleActions(receive, getDesktopApi().article), [receive])
}

/** What can be done with the items on the shelves. Failures pass to the caller; no action shows a notice. */
export function createArticleActions(
  receive: (patch: ArticleStorePatch) => void,
  bridge: VarelithDesktopApi['article'],
) {
  return {
    ...createImportActions(receive, bridge),
    deleteArticle: async (articleId: string): Promise<void> => {
      await bridge.delete(articleId)
      receive({ type: 'article-delete', articleId })
      forgetDrafts(articleId)
    },
    updateArticleMetadata: async (input: ArticleMetadataInput): Promise<void> => {
      const patch = await bridge.updateMetadata(input)
      if (patch) receive(patch)
    },
  }
}
