import { createElement } from 'react'
import { formatArticleNotesMarkdown } from '#core/export/notes-markdown.ts'
import { openArticleDiscussion } from '#renderer/app/state/actions/discussion-actions.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import { markdownExportLabels } from '#renderer/common/markdown-export-menu.tsx'
import type {
  NotesExport,
  ReaderAnnotationActions,
  ReaderAppViewProps,
  ReaderSelectionActions,
  SourceReaderAdapter,
  SourceReaderViewInput,
} from '#renderer/reader/contract.ts'
import { ReadingRelationsPanel } from '#renderer/reader/relations/relations-panel.tsx'
import { errorMessage, errorMessageOrFallback } from '#shared/runtime-guards.ts'
import type { SourceReaderApp } from './use-source-reader-app.ts'

type PersistenceKind = 'create-annotation' | 'update-annotation-color' | 'delete-annotation' | 'edit-comment'

/** Joins the shared state and one reader's adapter and measurements into the props of the view. */
export function readerViewProps(app: SourceReaderApp, input: SourceReaderViewInput): ReaderAppViewProps {
  const { adapter, shell, toc } = input
  const { session, workspace } = app
  const { composer, highlightChoice, selectionAction } = workspace.selection
  return {
    actions: {
      annotation: annotationActions(app, adapter),
      selection: selectionActions(app, adapter),
      shell: {
        onClose: shell.onClose,
        onCloseResponsivePanels: shell.onCloseResponsivePanels ?? toc.onClose ?? app.closeToc,
      },
      toc: {
        onScrollToHeading: adapter.navigation.onScrollToHeading,
        onToggleToc: toc.onToggle ?? app.toggleToc,
      },
    },
    agents: {
      agents: session.annotationAgents,
      pendingAnnotationAgents: session.pendingAnnotationAgents,
      personaAgents: session.personaAgents,
    },
    annotations: { ...input.annotations, annotationTotals: workspace.annotationTotals },
    article: input.article,
    chat: {
      ...app.chat,
      agents: session.annotationAgents,
      personaAgents: session.personaAgents,
      articleId: app.articleId,
      stored: session.article.readerChatState,
      messageSendShortcut: workspace.sendShortcut,
      onRevealContext: adapter.onRevealReaderChatContext,
    },
    overlays: relationsOverlay(app),
    selection: { composer, highlightChoice, selectionAction },
    settings: {
      messageSendShortcut: workspace.sendShortcut,
      readerSettings: workspace.readerSettings,
      selectionActionShortcuts: workspace.actionShortcuts,
    },
    toc: { ...toc, open: toc.open ?? app.tocOpen },
    toolbar: { ...input.toolbar, notesExport: notesExport(app, input) },
    userProfile: input.userProfile,
  }
}

function relationsOverlay({ relations: { state, ...relations } }: SourceReaderApp) {
  return state && createElement(ReadingRelationsPanel, { ...relations, state })
}

function notesExport({ session }: SourceReaderApp, input: SourceReaderViewInput): NotesExport {
  const { annotations, article, personaAgents: agents } = session
  return {
    buildMarkdown: () =>
      formatArticleNotesMarkdown({
        article: { ...article, annotations },
        inReadingOrder: input.annotations.numberedAnnotations,
        userProfile: input.userProfile,
        agents,
        labels: markdownExportLabels(),
      }),
    disabled: annotations.length === 0,
    fileName: article.title || t('discussion.untitledArticle'),
  }
}

function annotationActions(app: SourceReaderApp, adapter: SourceReaderAdapter): ReaderAnnotationActions {
  const { session, workspace } = app
  const run = (kind: PersistenceKind, operation: () => Promise<void>) =>
    runReaderPersistenceAction(app.articleId, kind, operation)
  return {
    ...adapter.navigation,
    onAnnotationLayoutChange: adapter.onAnnotationLayoutChange,
    onChangeAnnotationColor: (id, color) =>
      run('update-annotation-color', () => session.changeAnnotationColor(id, color)),
    onClearActiveAnnotation: app.clearActiveAnnotation,
    onCreateAnnotation: (note) =>
      run('create-annotation', () => {
        const { composer } = workspace.selection
        if (composer) adapter.lifecycle?.onBeforeCreateAnnotation?.(note, composer.anchor)
        return app.createAnnotation(note)
      }),
    onDeleteAnnotation: (id) => run('delete-annotation', () => session.deleteAnnotation(id)),
    onEditComment: (id, commentId, content) =>
      run('edit-comment', () => session.editComment(id, commentId, content)),
    onFocusAnnotation: app.openAnnotation,
    onHighlightClick: adapter.onHighlightClick,
    onOpenAnnotationDiscussion: (id, sourceRect) => openArticleDiscussion(app.articleId, id, sourceRect),
  }
}

function selectionActions(app: SourceReaderApp, adapter: SourceReaderAdapter): ReaderSelectionActions {
  const { lifecycle } = adapter
  const { selection } = app.workspace
  return {
    onAskSelection({ anchor }, source = 'pointer') {
      lifecycle?.onAskSelection?.(anchor)
      app.chat.presence.ask(adapter.questionContext(anchor), source)
      lifecycle?.onClearSelection?.()
      selection.clearSelection()
    },
    onCancelComposer() {
      lifecycle?.onCancelComposer?.()
      selection.cancelComposer()
    },
    onClearSelection() {
      lifecycle?.onClearSelection?.()
      selection.clearSelection()
    },
    onCloseHighlightChoice: () => selection.setHighlightChoice(null),
    onCopySelection: selection.copySelection,
    onFindRelated({ anchor }) {
      app.relations.controller.search(adapter.questionContext(anchor))
      lifecycle?.onClearSelection?.()
      selection.clearSelection()
    },
    onHighlightSelection: (action) =>
      runReaderPersistenceAction(app.articleId, 'create-annotation', async () => {
        lifecycle?.onBeforeCreateAnnotation?.('', action.anchor)
        if (await app.quickHighlightSelection(action)) lifecycle?.onClearSelection?.()
      }),
    onOpenComposer(action) {
      lifecycle?.onOpenComposer?.(action)
      selection.openComposer(action)
    },
    ...adapter.selection,
  }
}

async function runReaderPersistenceAction(
  articleId: string,
  kind: PersistenceKind,
  operation: () => Promise<void>,
) {
  try {
    await operation()
  } catch (error) {
    console.warn('[reader] persistence action failed', { kind, articleId, error: errorMessage(error) })
    const title = t('common.saveFailed')
    appToast.error(title, { description: errorMessageOrFallback(error, title) })
    if (kind === 'edit-comment') throw error
  }
}
