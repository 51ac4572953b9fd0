import { useState } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { ReaderArticleActions, SourceReaderProps } from '#renderer/reader/bookcase-props.ts'
import { createChatPresence } from '#renderer/reader/chat/chat-presence.ts'
import { composerDraft, dropComposerDraft } from '#renderer/reader/composer/composer-draft.ts'
import { saveThought } from '#renderer/reader/composer/save-thought.ts'
import type { SelectionAction } from '#renderer/reader/contract.ts'
import { useReadingRelations } from '#renderer/reader/relations/relations-controller.ts'
import { useSourceSelectionComposer } from '#renderer/reader/selection/use-source-selection-composer.ts'
import { useRecentAnnotationFeedback } from '#renderer/reader/session/use-recent-annotation-feedback.ts'
import {
  useSourceReaderSession,
  type SourceReaderSessionInput,
} from '#renderer/reader/session/use-source-reader-session.ts'
import type { TextAnchor } from '#shared/text-anchor.ts'
import type { AppSettings, MessageSendShortcut, SelectionActionShortcuts } from '#shared/settings-types.ts'
import { useSourceReaderPanels } from './use-source-reader-panels.ts'
import { useSourceReaderSurface } from './use-source-reader-surface.ts'
import { useSourceReaderWorkspace } from './use-source-reader-workspace.ts'

export interface SourceReaderAppInput {
  articleActions: ReaderArticleActions
  beforeOpenAnnotation?: () => void
  messageSendShortcut?: MessageSendShortcut
  onOpenEvidenceSource: SourceReaderProps['readerControl']['onOpenEvidenceSource']
  selectionActionShortcuts?: SelectionActionShortcuts
  session: SourceReaderSessionInput
  settings?: AppSettings
}

export type SourceReaderApp = ReturnType<typeof useSourceReaderApp>

/** The input that follows from what a reader is given; a reader adds its own listeners to it. */
export function sourceReaderAppInput(props: SourceReaderProps): SourceReaderAppInput {
  const { messageSendShortcut, selectionActionShortcuts, settings, uiLanguage } = props.presentation
  const { onArticleChange, onOpenAnnotation } = props.annotationActions
  return {
    articleActions: props.articleActions,
    messageSendShortcut,
    onOpenEvidenceSource: props.readerControl.onOpenEvidenceSource,
    selectionActionShortcuts,
    settings,
    session: {
      ...props.content,
      clearPendingOnArticleChange: true,
      clearPendingOnDeleteAnnotation: true,
      onArticleChange,
      onOpenAnnotation,
      uiLanguage,
    },
  }
}

/** The state of one open article that does not depend on its source. A reader calls it before it measures. */
export function useSourceReaderApp(input: SourceReaderAppInput) {
  const { article, onOpenAnnotation, userProfile } = input.session
  const surface = useSourceReaderSurface()
  const panels = useSourceReaderPanels(article.id)
  const selection = useSourceSelectionComposer({
    articleId: article.id,
    canvasRef: surface.canvasRef,
    onRequestSelectionCopy: surface.requestSelectionCopy,
  })
  const openAnnotation = useStableCallback((annotationId: string) => {
    selection.clearAnnotationUiState()
    input.beforeOpenAnnotation?.()
    onOpenAnnotation?.(annotationId)
  })
  const session = useSourceReaderSession(input.session, input.articleActions, openAnnotation)
  const workspace = useSourceReaderWorkspace({ ...input, annotations: session.annotations, selection })
  const { markAnnotationCreated, newAnnotationIds } = useRecentAnnotationFeedback(article.id, input.settings)

  const [chatPresence] = useState(() => createChatPresence(article.id))
  const relations = useReadingRelations(article.id)
  const latestSelection = useStableCallback(() => selection)

  /** Saves the open composer. */
  async function createAnnotation(note: string) {
    const { composer } = selection
    if (!composer) return
    const { annotationId, isNew } = await saveThought(session, userProfile, composer, note)
    const draft = composerDraft(article.id)
    // What was typed while the save waited stays in the composer, and so does the next thought.
    if (draft?.request === composer && draft.note.trim() === note.trim()) dropComposerDraft(article.id)
    if (!session.isCurrentArticle(article.id)) return
    if (isNew) markAnnotationCreated(annotationId)
    if (!composerDraft(article.id) && (latestSelection().composer ?? composer) === composer)
      openAnnotation(annotationId)
  }

  /** Saves a selection without a thought. True when it was still the current one by then. */
  async function quickHighlightSelection(action: SelectionAction): Promise<boolean> {
    const { annotationId, isNew } = await saveThought(session, userProfile, action, '')
    const isCurrent =
      session.isCurrentArticle(article.id) &&
      isSamePassage(latestSelection().selectionAction?.anchor, action.anchor)
    if (!isNew || !isCurrent) return false
    window.getSelection()?.removeAllRanges()
    markAnnotationCreated(annotationId)
    openAnnotation(annotationId)
    return true
  }

  return {
    ...panels,
    chat: { presence: chatPresence, saveState: input.articleActions.saveArticleReaderChatState },
    clearActiveAnnotation: () => onOpenAnnotation?.(null),
    createAnnotation,
    isCurrentArticle: session.isCurrentArticle,
    newAnnotationIds,
    openAnnotation,
    quickHighlightSelection,
    relations: { ...relations, onOpenEvidenceSource: input.onOpenEvidenceSource },
    session,
    surface,
    workspace,
  }
}

/** Not by identity: a reader makes its selection anew whenever the text moves. */
function isSamePassage(a: TextAnchor | undefined, b: TextAnchor): boolean {
  return a?.start === b.start && a.exact === b.exact
}
