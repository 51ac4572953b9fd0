import { about } from './ja/about.ts'
import { appLock } from './ja/app-lock.ts'
import { assistantErrors } from './ja/assistant-errors.ts'
import { assistantProgress } from './ja/assistant-progress.ts'
import { common } from './ja/common.ts'
import { diagnostics } from './ja/diagnostics.ts'
import { discussion } from './ja/discussion.ts'
import { distillationLibrary } from './ja/distillation-library.ts'
import { ebookReader } from './ja/ebook-reader.ts'
import { library } from './ja/library.ts'
import { markdownExport } from './ja/markdown-export.ts'
import { nav } from './ja/nav.ts'
import { onboarding } from './ja/onboarding.ts'
import { pdfReader } from './ja/pdf-reader.ts'
import { readerControls } from './ja/reader-controls.ts'
import { readerTranslation } from './ja/reader-translation.ts'
import { readerUi } from './ja/reader-ui.ts'
import { reader } from './ja/reader.ts'
import { readingEvidence } from './ja/reading-evidence.ts'
import { readingMemory } from './ja/reading-memory.ts'
import { readingStats } from './ja/reading-stats.ts'
import { sedimentation } from './ja/sedimentation.ts'
import { settings } from './ja/settings.ts'
import { source } from './ja/source.ts'
import { startup } from './ja/startup.ts'
import { storeLoadError } from './ja/store-load-error.ts'
import { theme } from './ja/theme.ts'
import { updateDialog } from './ja/update-dialog.ts'
import { wereadBook } from './ja/weread-book.ts'
import type { Texts } from './zh-CN.ts'

export const jaResources = {
  app: {
    appTitle: 'Varelith | Reader · AI読書パートナー',
    brandPronounce: '製品名の発音を再生',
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
