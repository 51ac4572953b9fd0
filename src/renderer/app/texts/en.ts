import { about } from './en/about.ts'
import { appLock } from './en/app-lock.ts'
import { assistantErrors } from './en/assistant-errors.ts'
import { assistantProgress } from './en/assistant-progress.ts'
import { common } from './en/common.ts'
import { diagnostics } from './en/diagnostics.ts'
import { discussion } from './en/discussion.ts'
import { distillationLibrary } from './en/distillation-library.ts'
import { ebookReader } from './en/ebook-reader.ts'
import { library } from './en/library.ts'
import { markdownExport } from './en/markdown-export.ts'
import { nav } from './en/nav.ts'
import { onboarding } from './en/onboarding.ts'
import { pdfReader } from './en/pdf-reader.ts'
import { readerControls } from './en/reader-controls.ts'
import { readerTranslation } from './en/reader-translation.ts'
import { readerUi } from './en/reader-ui.ts'
import { reader } from './en/reader.ts'
import { readingEvidence } from './en/reading-evidence.ts'
import { readingMemory } from './en/reading-memory.ts'
import { readingStats } from './en/reading-stats.ts'
import { sedimentation } from './en/sedimentation.ts'
import { settings } from './en/settings.ts'
import { source } from './en/source.ts'
import { startup } from './en/startup.ts'
import { storeLoadError } from './en/store-load-error.ts'
import { theme } from './en/theme.ts'
import { updateDialog } from './en/update-dialog.ts'
import { wereadBook } from './en/weread-book.ts'
import type { Texts } from './zh-CN.ts'

export const enResources = {
  app: {
    appTitle: 'Varelith | Reader · Your AI reading companion',
    brandPronounce: 'Play name pronunciation',
    about,
    appLock,
    assistantErrors,
    assistantProgress,
    common,
    diagnostics,
    discussion,
    distillationLibrary,
    ebookReader,
    library,
    markdownExport,
    nav,
    onboarding,
    pdfReader,
    reader,
    readerControls,
    readerTranslation,
    readerUi,
    readingEvidence,
    readingMemory,
    readingStats,
    sedimentation,
    settings,
    source,
    startup,
    storeLoadError,
    theme,
    updateDialog,
    wereadBook,
  } satisfies Texts,
}
