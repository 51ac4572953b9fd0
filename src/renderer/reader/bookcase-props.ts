import type { ReactNode } from 'react'
import type { ArticleActions } from '#renderer/app/state/actions/article-actions.ts'
import type { EvidenceSourceTarget } from '#renderer/app/state/session/navigation.ts'
import type { ReaderTheme } from '#renderer/app/theme/reader-themes.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { Annotation, AnnotationDistillation } from '#shared/annotations.ts'
import type {
  AppSettings,
  MessageSendShortcut,
  SelectionActionShortcuts,
  UiLanguage,
} from '#shared/settings-types.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'

export type ReaderArticleActions = Pick<
  ArticleActions,
  | 'deleteArticleAnnotation'
  | 'deleteArticleComment'
  | 'saveArticleAnnotation'
  | 'saveArticleAnnotationColor'
  | 'saveArticleComment'
  | 'saveArticleReaderChatState'
  | 'saveArticleReadingProgress'
>

/** A change of a distillation that its card acts out: a turn when it comes or goes, a stamp when it changes. */
export interface DistillationAnimation {
  annotationId: string
  transition: 'update' | 'publish' | 'unpublish'
  phase: 'update' | 'morph-out' | 'morph-in'
  token: number
  overlayDistillation?: Pick<AnnotationDistillation, 'content' | 'publishedAt' | 'updatedAt'>
}

/** What every source reader is given. A reader is keyed by the id of its article. */
export interface SourceReaderProps<Item = Article> {
  annotationActions: {
    /** The reader changed the article's annotations or metadata. */
    onArticleChange: (article: Article) => void
    /** Answers `focusAnnotationId`, once per request, also when the source failed to open. */
    onFocusedAnnotation: (located: boolean) => void
    onOpenAnnotation: (annotationId: string | null) => void
  }
  articleActions: ReaderArticleActions
  content: {
    agents: Agent[]
    annotations: Annotation[]
    article: Item
    userProfile: UserProfile
  }
  presentation: {
    distillationAnimation?: DistillationAnimation | null
    messageSendShortcut?: MessageSendShortcut
    readerTheme: ReaderTheme
    selectionActionShortcuts?: SelectionActionShortcuts
    settings?: AppSettings
    uiLanguage: UiLanguage
  }
  readerControl: {
    /** An annotation to bring into view as soon as the source is ready. */
    focusAnnotationId: string | null
    onClose: () => void
    onOpenEvidenceSource: (target: EvidenceSourceTarget) => void
    selectedAnnotationId: string | null
  }
  viewportOverlay?: ReactNode
}

/** What the library hands to the bookcase, which chooses a reader once there is an article. */
export type SourceBookcaseProps = SourceReaderProps<Article | null>
