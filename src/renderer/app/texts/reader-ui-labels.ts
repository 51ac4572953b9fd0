import { currentAppI18nLanguage, t, textOr } from './i18n.ts'

export type ReaderUiLabels = ReturnType<typeof readerUiLabels>

export function readerPaperDisplayName(label: string): string {
  return textOr(`theme.readerPaperNames.${label}`, label)
}

const processingText = (processing?: boolean) => (processing ? t('readerUi.processingSuffix') : '')

function assistantParticipationSummary(names: readonly string[], processing?: boolean): string {
  if (names.length === 0) return t('readerUi.noAssistantParticipation')
  return t(
    names.length > 2 ? 'readerUi.assistantParticipationSummary' : 'readerUi.assistantParticipationDirect',
    {
      count: names.length,
      names: names.slice(0, 2).join(t('readerUi.nameSeparator')),
      processing: processingText(processing),
    },
  )
}

/** What the reader views say, in the language active at the call. */
export function readerUiLabels() {
  return {
    annotations: t('readerUi.annotations'),
    annotationCardTab: t('readerUi.annotationCardTab'),
    annotationNavigation: t('readerUi.annotationNavigation'),
    annotationProcessing: t('readerUi.annotationProcessing'),
    annotationRail: t('readerUi.annotationRail'),
    articleWidth: t('readerUi.articleWidth'),
    distillationColor: t('readerUi.distillationColor'),
    annotationLineColor: t('readerUi.annotationLineColor'),
    readerAppearance: t('readerUi.readerAppearance'),
    readerPaper: t('readerUi.readerPaper'),
    adjustSelectionEnd: t('readerUi.adjustSelectionEnd'),
    adjustSelectionStart: t('readerUi.adjustSelectionStart'),
    askSelection: t('readerUi.askSelection'),
    findRelated: t('readerUi.findRelated'),
    assistant: t('readerUi.assistant'),
    assistantAnswering: t('readerUi.assistantAnswering'),
    backToLibrary: t('readerUi.backToLibrary'),
    clearSearch: t('readerUi.clearSearch'),
    closeReader: t('readerUi.closeReader'),
    closeHighlightChoice: t('readerUi.closeHighlightChoice'),
    closeSearch: t('readerUi.closeSearch'),
    closeSidebar: t('readerUi.closeSidebar'),
    collapseReaderChat: t('readerUi.collapseReaderChat'),
    copiedSelection: t('readerUi.copiedSelection'),
    copySelection: t('readerUi.copySelection'),
    currentSelection: t('readerUi.currentSelection'),
    deleteHighlight: t('readerUi.deleteHighlight'),
    deleteAnnotation: t('readerUi.deleteAnnotation'),
    deleteAnnotationConfirmTitle: t('readerUi.deleteAnnotationConfirmTitle'),
    deleteAnnotationConfirmDescription: t('readerUi.deleteAnnotationConfirmDescription'),
    deleteAnnotationConfirmAction: t('readerUi.deleteAnnotationConfirmAction'),
    distillations: t('readerUi.distillations'),
    editThought: t('readerUi.editThought'),
    emptyNotesDescription: t('readerUi.emptyNotesDescription'),
    emptyNotesGestureLabel: t('readerUi.emptyNotesGestureLabel'),
    emptyNotesTitle: t('readerUi.emptyNotesTitle'),
    enterDiscussion: t('readerUi.enterDiscussion'),
    fontSize: t('readerUi.fontSize'),
    highlightActions: t('readerUi.highlightActions'),
    highlightChoice: t('readerUi.highlightChoice'),
    highlightColor: t('readerUi.highlightColor'),
    nextHighlight: t('readerUi.nextHighlight'),
    nextSearchResult: t('readerUi.nextSearchResult'),
    noAssistantParticipation: t('readerUi.noAssistantParticipation'),
    openDistillationActions: t('readerUi.openDistillationActions'),
    openHighlightActions: t('readerUi.openHighlightActions'),
    openReaderChat: t('readerUi.openReaderChat'),
    previousHighlight: t('readerUi.previousHighlight'),
    previousSearchResult: t('readerUi.previousSearchResult'),
    readerChat: t('readerUi.readerChat'),
    readerChatAria: t('readerUi.readerChatAria'),
    readerChatAssistantPicker: t('readerUi.readerChatAssistantPicker'),
    readerChatClearConfirmAction: t('readerUi.readerChatClearConfirmAction'),
    readerChatClearConfirmDescription: t('readerUi.readerChatClearConfirmDescription'),
    readerChatClearConfirmTitle: t('readerUi.readerChatClearConfirmTitle'),
    readerChatClearQuote: t('readerUi.readerChatClearQuote'),
    readerChatClearSession: t('readerUi.readerChatClearSession'),
    readerChatContent: t('readerUi.readerChatContent'),
    readerChatContextSelection: t('readerUi.readerChatContextSelection'),
    readerChatCopyAnswer: t('readerUi.readerChatCopyAnswer'),
    readerChatEmpty: t('readerUi.readerChatEmpty'),
    readerChatNewSession: t('readerUi.readerChatNewSession'),
    readerChatPlaceholder: t('readerUi.readerChatPlaceholder'),
    readerChatSelectionPlaceholder: t('readerUi.readerChatSelectionPlaceholder'),
    readerChatStop: t('readerUi.readerChatStop'),
    readerChatSwitchSession: t('readerUi.readerChatSwitchSession'),
    readerChatUntitledSession: t('readerUi.readerChatUntitledSession'),
    readerControls: t('readerUi.readerControls'),
    readingProgress: t('readerUi.readingProgress'),
    readerLibrary: t('readerUi.readerLibrary'),
    recordThought: t('readerUi.recordThought'),
    searchBody: t('readerUi.searchBody'),
    searchBodyPlaceholder: t('readerUi.searchBodyPlaceholder'),
    searchPreparing: t('readerUi.searchPreparing'),
    searchToolbar: t('readerUi.searchToolbar'),
    submitHighlight: t('readerUi.submitHighlight'),
    submitThought: t('readerUi.submitThought'),
    thoughtContent: t('readerUi.thoughtContent'),
    thoughtPlaceholder: t('readerUi.thoughtPlaceholder'),
    toc: t('readerUi.toc'),
    toggleToc: t('readerUi.toggleToc'),
    cancel: t('common.cancel'),
    me: t('common.me'),
    save: t('common.save'),
    send: t('common.send'),
    sending: t('common.sending'),
    readerChatOpenSettings: t('assistantErrors.openModelSettings'),
    readerChatRetry: t('discussion.retry'),
    dateLocale: currentAppI18nLanguage(),
    assistantParticipationSummary,
    assistantToolStep: (toolName: string) => textOr(`assistantProgress.steps.${toolName}`, toolName),
    decrease: (label: string) => t('readerUi.decrease', { label }),
    increase: (label: string) => t('readerUi.increase', { label }),
    openHighlightNote: (ordinal?: number) => [t('readerUi.openHighlightNote'), ordinal].join(' ').trim(),
    thoughtSummary: (count: number, processing?: boolean) =>
      t('readerUi.thoughtSummary', { count, processing: processingText(processing) }),
    tocSummary: (annotations: number, distillations: number) =>
      t('readerUi.tocSummary', {
        annotations: t('readingStats.counted.annotations', { count: annotations }),
        distillations: t('readingStats.counted.distillations', { count: distillations }),
      }),
  }
}
