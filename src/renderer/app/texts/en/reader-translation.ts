import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const readerTranslation = {
  article: {
    translate: 'Bilingual translation',
    confirmTranslateTitle: 'Translate this article?',
    confirmTranslateDescription:
      'This will call the bilingual translation model and save paragraph results. Existing results are reused unless you translate again.',
    confirmTranslate: 'Start translation',
    confirmRetranslateTitle: 'Translate this article again?',
    confirmRetranslateDescription: 'This will replace saved translations for the current target language.',
    confirmRetranslate: 'Translate again',
    confirmDeleteTranslationTitle: 'Delete this article translation?',
    confirmDeleteTranslationDescription:
      'This deletes the translation cache for the current target language. The original text is kept.',
    confirmDeleteTranslation: 'Delete translation',
    translationAnnotationsRemovalNotice:
      'This also deletes {{count}} annotation on the translation, including its discussion and distilled card. This cannot be undone.',
    translationAnnotationsRemovalNotice_other:
      'This also deletes {{count}} annotations on the translation, including their discussions and distilled cards. This cannot be undone.',
    showTranslation: 'Show translation',
    hideTranslation: 'Hide translation',
    retranslate: 'Translate again',
    deleteTranslation: 'Delete translation',
    translating: 'Generating bilingual translation',
    translationInProgressToastDescription:
      'Paragraph placeholders and status stay visible while the article is being translated.',
    translationNoText: 'No translatable text was found in this article.',
    translationFailed: 'Bilingual translation failed. Try again later.',
    deleteTranslationFailed: 'Could not delete the translation. Try again later.',
  },
  chapter: {
    translate: 'Translate current chapter',
    confirmTranslateTitle: 'Translate this chapter?',
    confirmTranslateDescription:
      'This will call the bilingual translation model and save paragraph results for the current chapter.',
    confirmTranslate: 'Start translation',
    confirmRetranslateTitle: 'Translate this chapter again?',
    confirmRetranslateDescription:
      'This will replace the saved translation for this chapter and target language.',
    confirmRetranslate: 'Translate again',
    confirmDeleteTranslationTitle: 'Delete this chapter translation?',
    confirmDeleteTranslationDescription:
      'This deletes the translation cache for this chapter and target language. The original text is kept.',
    confirmDeleteTranslation: 'Delete translation',
    showTranslation: 'Show chapter translation',
    hideTranslation: 'Hide chapter translation',
    retranslate: 'Translate chapter again',
    deleteTranslation: 'Delete chapter translation',
    translating: 'Translating current chapter',
    translationInProgressToastDescription:
      'Paragraph placeholders and status stay visible while the chapter is being translated.',
    translationNoText: 'No translatable text was found in this chapter.',
    translationFailed: 'Chapter translation failed. Try again later.',
    deleteTranslationFailed: 'Could not delete the chapter translation. Try again later.',
  },
  pdfPage: {
    translate: 'Translate current page',
    confirmTranslateTitle: 'Translate this PDF page?',
    confirmTranslateDescription:
      'Calls the bilingual translation model and overlays translations on this page, reusing cached results. Initial support targets single-column text PDFs; multi-column layouts and cross-page paragraphs are known limitations.',
    confirmTranslate: 'Start translation',
    confirmRetranslateTitle: 'Translate this PDF page again?',
    confirmRetranslateDescription: 'This replaces the saved translation for this page and target language.',
    confirmRetranslate: 'Translate again',
    confirmDeleteTranslationTitle: 'Delete this page translation?',
    confirmDeleteTranslationDescription:
      'This deletes the translation cache for this page and target language. The PDF file is unchanged.',
    confirmDeleteTranslation: 'Delete translation',
    showTranslation: 'Show translation',
    hideTranslation: 'Hide translation',
    retranslate: 'Translate page again',
    deleteTranslation: 'Delete page translation',
    translating: 'Translating current page...',
    translationInProgressToastDescription:
      'Initial support targets single-column text PDFs. Translations overlay each paragraph.',
    translationNoText:
      'No selectable text layer was detected on this page (likely a scanned PDF). Bilingual translation is not supported.',
    translationFailed: 'PDF page translation failed. Try again later.',
    deleteTranslationFailed: 'Could not delete the PDF page translation. Try again later.',
  },
  common: {
    targetLanguage: 'Target language: {{language}}.',
    retryTranslationSegment: 'Retry this paragraph',
    retryFailedSegments: 'Retry failed paragraphs',
    stopTranslation: 'Stop translating',
    translateRest: 'Translate the rest',
    waitingForModel: 'Waiting for the model service',
    translationProgressToastDescription: 'Translated {{ready}}/{{total}} paragraphs.',
    translationProgressWithFailuresToastDescription:
      'Translated {{ready}}/{{total}} paragraphs, {{failed}} failed.',
    translationCompleteToast: 'Bilingual translation is ready',
    translationCompleteToastDescription: 'Translated {{ready}}/{{total}} paragraphs.',
    translationCompleteWithFailuresToast: 'Bilingual translation finished with failures',
    translationCompleteWithFailuresDescription:
      'Translated {{ready}}/{{total}} paragraphs. Failed paragraphs can be retried in the reader.',
    translationFailedToastAction: 'View failed paragraph',
    translationFailedToastActionDone: 'Located',
  },
} satisfies Texts['readerTranslation']
