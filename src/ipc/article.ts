import type {
  AnnotationColorInput,
  AnnotationDistillationInput,
  AnnotationIds,
  AnnotationSaveInput,
  CommentIds,
  CommentSaveInput,
} from '#shared/annotations.ts'
import type {
  ArticleReaderChatStatePatch,
  ArticleReadingProgressResult,
  ArticleUpsertPatch,
} from '#shared/library.ts'
import type { ReadingActivity } from '#shared/reading-activity.ts'
import type {
  Article,
  ArticleLibraryPage,
  ArticleLibraryRequest,
  ArticleMetadataInput,
  ArticleReadingProgress,
  ArticleSummary,
} from '#shared/sources/article-types.ts'
import type { ReaderChatStateInput } from '#shared/sources/reader-chat.ts'
import { annotationAndMain, mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface ArticleChannels {
  'article:get': (articleId: string) => Article | null
  /** The same, but a long book comes without chapters and index: its pages are drawn from its file. */
  'article:get-for-reading': (articleId: string) => Article | null
  'article:get-cover': (articleId: string) => string
  'article:get-site-icon': (articleId: string) => string
  'article:list-library': (request: ArticleLibraryRequest) => ArticleLibraryPage
  'article:stats-summaries': () => ArticleSummary[]
  'article:reading-activity': () => ReadingActivity
  'article:delete': (articleId: string) => { articleId: string }
  'article:delete-annotation': (ids: AnnotationIds) => ArticleUpsertPatch | null
  'article:delete-comment': (ids: CommentIds) => ArticleUpsertPatch | null
  'article:save-annotation': (input: AnnotationSaveInput) => ArticleUpsertPatch | null
  'article:save-annotation-color': (input: AnnotationColorInput) => ArticleUpsertPatch | null
  'article:save-annotation-distillation': (input: AnnotationDistillationInput) => ArticleUpsertPatch | null
  'article:save-comment': (input: CommentSaveInput) => ArticleUpsertPatch | null
  'article:reading-progress': (input: {
    articleId: string
    progress: ArticleReadingProgress
  }) => ArticleReadingProgressResult
  'article:reader-chat-state': (input: ReaderChatStateInput) => ArticleReaderChatStatePatch
  'article:update-metadata': (input: ArticleMetadataInput) => ArticleUpsertPatch | null
}

export const articleIpcInvokeDescriptors = {
  'article:get': { route: ['article', 'get'], roles: annotationAndMain, validation: 'schema' },
  'article:get-for-reading': {
    route: ['article', 'getForReading'],
    roles: annotationAndMain,
    validation: 'schema',
  },
  'article:get-cover': { route: ['article', 'getCover'], roles: mainOnly, validation: 'schema' },
  'article:get-site-icon': {
    route: ['article', 'getSiteIcon'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'article:list-library': { route: ['article', 'listLibrary'], roles: mainOnly, validation: 'schema' },
  'article:stats-summaries': {
    route: ['article', 'readStatsSummaries'],
    roles: mainOnly,
    validation: noArgs,
  },
  'article:reading-activity': { route: ['article', 'readActivity'], roles: mainOnly, validation: noArgs },
  'article:delete': { route: ['article', 'delete'], roles: mainOnly, validation: 'schema' },
  'article:delete-annotation': {
    route: ['article', 'deleteAnnotation'],
    roles: mainOnly,
    validation: 'schema',
  },
  'article:delete-comment': {
    route: ['article', 'deleteComment'],
    roles: annotationAndMain,
    validation: 'schema',
  },
  'article:save-annotation': { route: ['article', 'saveAnnotation'], roles: mainOnly, validation: 'schema' },
  'article:save-annotation-color': {
    route: ['article', 'saveAnnotationColor'],
    roles: annotationAndMain,
    validation: 'schema',
  },
  'article:save-annotation-distillation': {
    route: ['article', 'saveAnnotationDistillation'],
    roles: annotationAndMain,
    validation: 'schema',
  },
  'article:save-comment': {
    route: ['article', 'saveComment'],
    roles: annotationAndMain,
    validation: 'schema',
  },
  'article:reading-progress': {
    route: ['article', 'saveReadingProgress'],
    roles: mainOnly,
    validation: 'schema',
  },
  'article:reader-chat-state': {
    route: ['article', 'saveReaderChatState'],
    roles: mainOnly,
    validation: 'schema',
  },
  'article:update-metadata': { route: ['article', 'updateMetadata'], roles: mainOnly, validation: 'schema' },
} as const satisfies Descriptors<ArticleChannels>
