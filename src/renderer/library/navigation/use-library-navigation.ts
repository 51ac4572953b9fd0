import { useState, useSyncExternalStore } from 'react'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { playAppSoundEffect } from '#renderer/app/kit/sounds.ts'
import { useMountEffect } from '#renderer/app/kit/use-mount-effect.ts'
import { useDesktopStoreApi } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import type { ReadingLibraryProps } from '#renderer/app/state/library/library-surface.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import { useAppSessionStoreApi } from '#renderer/app/state/session/session-context.tsx'
import { t } from '#renderer/app/texts/i18n.ts'
import { createEvidenceJump } from './evidence-jump.ts'
import { createLibraryNavigation } from './library-navigation.ts'

/** The route of the mounted library, joined to the window's stores. */
export function useReadingLibraryNavigation(props: ReadingLibraryProps) {
  const { articleActions, articleStore, openArticleTarget, onArticleOpened, onReadingModeChange } = props
  const desktopStore = useDesktopStoreApi()
  const session = useAppSessionStoreApi()
  const [navigation] = useState(() =>
    createLibraryNavigation({
      readArticle: articleActions.readArticle,
      findSummary: (articleId) => desktopStore.getState().store?.articles.find(({ id }) => id === articleId),
      onReadFailed: () => appToast.error(t('library.articleLoadFailed')),
      playSound: (id) => playAppSoundEffect(id, desktopStore.getState().store?.settings),
    }),
  )
  const [evidenceJump] = useState(() => createEvidenceJump(navigation))

  useMountEffect(() => {
    const registrations = [
      articleStore.registerCurrentArticleSink(navigation.currentArticleSink),
      navigation.subscribeRoute(() => onReadingModeChange(navigation.getRoute().type !== 'library')),
      getDesktopApi().annotations.onDistillationCommitted(navigation.distillations.onCommitted),
      desktopStore.subscribe(({ store }, previous) => {
        if (store?.articles !== previous.store?.articles) void navigation.refreshArticle()
      }),
      session.getState().actions.registerLibraryView({
        isReadingArticle: navigation.isCurrentArticle,
        openArticle: navigation.openArticle,
        showHome: navigation.returnToLibrary,
      }),
    ]
    if (openArticleTarget) {
      void evidenceJump
        .openEvidenceSource(openArticleTarget)
        .then((shown) => shown && onArticleOpened(openArticleTarget.articleId))
    }
    return () => {
      navigation.returnToLibrary()
      for (const remove of registrations) remove()
    }
  })

  return {
    navigation,
    evidenceJump,
    route: useSyncExternalStore(navigation.subscribeRoute, navigation.getRoute),
  }
}
