import type { MouseEvent, ReactNode, Ref } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import type { TocAnnotationStats, TocItem } from '#core/reader/toc.ts'
import type { DesktopReaderSettings } from '#renderer/app/theme/reader-settings.ts'
import type { AgentPublicIdentity } from '#shared/agents/agents.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { MessageSendShortcut, SelectionActionShortcuts } from '#shared/settings-types.ts'
import type {
  ReaderChatState,
  ReaderChatStateInput,
  ReaderQuestionContext,
} from '#shared/sources/reader-chat.ts'
import type { AnnotationAnchor } from '#shared/text-anchor.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import type { DistillationAnimation } from './bookcase-props.ts'
import type { ChatActivationSource, ChatPresence } from './chat/chat-presence.ts'

/** What the shared reader cannot know about a source. All positions between the two are pixels of the canvas. */
export interface SourceReaderAdapter {
  /** Each is told before the shared reader acts. */
  lifecycle?: {
    onAskSelection?: (anchor: AnnotationAnchor) => void
    onBeforeCreateAnnotation?: (note: string, anchor: AnnotationAnchor) => void
    onCancelComposer?: () => void
    onClearSelection?: () => void
    onOpenComposer?: (action: SelectionAction) => void
  }
  navigation: {
    /** The toolbar steps through highlights only when this and the resolver are both given. */
    onNavigateAnnotation?: (annotationId: string, direction: NavigationDirection) => void
    /** Asked when its request changes, and at most once a frame while the viewport scrolls. */
    onResolveAnnotationNavigation?: (request: AnnotationNavigationRequest) => AnnotationNavigation | null
    onScrollToHighlight: (annotationId: string) => void
    onScrollToHeading: (item: TocItem) => void
  }
  onHighlightClick: (annotationId: string, event: MouseEvent, clickableAnnotationIds: string[]) => void
  /** The rail has placed its cards. */
  onAnnotationLayoutChange?: () => void
  /** What goes with a question about a selection. */
  questionContext: (anchor: AnnotationAnchor) => ReaderQuestionContext
  onRevealReaderChatContext: (context: ReaderQuestionContext) => void
  /** The way to a passage that an agent cites, by its offsets in the text that the agents read. */
  passages: {
    ready: boolean
    /** A passage waits for `ready`. */
    prepare?: () => void
    reveal: SourceReaderAdapter['search']['revealSearchMatch']
  }
  search: {
    text: string
    /** Brings a match into view and gives its boxes. A new function is asked again with the same object, for its boxes only. */
    revealSearchMatch: (
      match: ReaderSearchMatch,
    ) => readonly HighlightBox[] | Promise<readonly HighlightBox[]>
    /** For a text in which more than white space and case may differ from the query: a global expression for it. */
    pattern?: (query: string) => RegExp
    /** True while `text` is still being built. */
    externalPreparing?: boolean
  }
  /** The selection has handles only when all three drag operations are given. */
  selection?: {
    onMouseUp?: (event: MouseEvent<HTMLElement>) => void
    onSelectionHandleDragStart?: (point: SelectionHandlePoint) => void
    onSelectionHandleDrag?: (point: SelectionHandlePoint) => void
    onSelectionHandleDragEnd?: (point: SelectionHandlePoint) => void
  }
}

/** What a reader has measured and wants shown. */
export interface SourceReaderViewInput {
  adapter: SourceReaderAdapter
  annotations: ReaderAnnotationsInput
  article: ReaderArticle
  shell: Pick<ReaderShellActions, 'onClose'> & Partial<ReaderShellActions>
  /** A reader that gives `open` and `onToggle` keeps that state itself. */
  toc: Omit<ReaderToc, 'open'> & { open?: boolean; onClose?: () => void; onToggle?: () => void }
  toolbar: Omit<ReaderToolbarInput, 'notesExport' | 'search'>
  userProfile: UserProfile
}

export interface ReaderAppViewProps {
  actions: {
    annotation: ReaderAnnotationActions
    selection: ReaderSelectionActions
    shell: ReaderShellActions
    toc: { onScrollToHeading: (item: TocItem) => void; onToggleToc: () => void }
  }
  agents: ReaderAgents
  annotations: ReaderAnnotationsInput & {
    annotationTotals: AnnotationTotals
    searchBoxes?: readonly HighlightBox[]
  }
  article: ReaderArticle
  chat: ReaderChatInput
  /** Panels over the whole reader. */
  overlays?: ReactNode
  ref?: Ref<SourceReaderSurfaceHandle>
  selection: {
    composer: ComposerRequest | null
    highlightChoice: HighlightChoice | null
    selectionAction: SelectionAction | null
  }
  settings: {
    messageSendShortcut: MessageSendShortcut
    readerSettings: DesktopReaderSettings
    selectionActionShortcuts: SelectionActionShortcuts
  }
  toc: ReaderToc
  toolbar: ReaderToolbarInput
  userProfile: UserProfile
  viewportOverlay?: ReactNode
}

export interface ReaderChatInput {
  /** Those that may be asked. */
  agents: readonly AgentPublicIdentity[]
  /** All, since one that rests now may have answered before. */
  personaAgents: readonly AgentPublicIdentity[]
  articleId: string
  stored: ReaderChatState | undefined
  presence: ChatPresence
  messageSendShortcut: MessageSendShortcut
  saveState: (input: ReaderChatStateInput) => Promise<unknown>
  onRevealContext: (context: ReaderQuestionContext) => void
}

export interface SourceReaderSurfaceHandle {
  getArticleElement(): HTMLElement | null
  /** The element that boxes, cards and popups are placed in. */
  getCanvasElement(): HTMLElement | null
  getRailElement(): HTMLElement | null
  /** The element that scrolls. */
  getViewportElement(): HTMLElement | null
  requestSelectionCopy(): void
}

export interface ElementRef {
  readonly current: HTMLElement | null
}

export interface ReaderArticle {
  id: string
  /** `content` is HTML that was cleaned already. */
  extracted: { title: string; byline?: string; excerpt?: string; content: string }
  /** Shown in place of the extracted HTML. */
  content?: ReactNode
}

export interface ReaderAnnotationsInput {
  activeId: string | null
  /** Those that may stand in the rail; their numbers count in this list. */
  annotations: readonly Annotation[]
  /** All in reading order, for a reader whose rail holds only some: the numbers and the export follow it. */
  numberedAnnotations?: readonly Annotation[]
  /** New cards are drawn after the frame that brings their highlights, so that a page turn need not wait. */
  cardsFollow?: boolean
  /** Those that count as visible, for the rail, for clicks and for navigation. */
  filteredAnnotations: readonly Annotation[]
  boxes: readonly HighlightBox[]
  /** The pending selection. */
  temporaryBoxes: readonly HighlightBox[]
  newAnnotationIds?: ReadonlySet<string>
  passageFlashBoxes?: readonly HighlightBox[]
  distillationAnimation?: DistillationAnimation | null
  /** Replaces the layout that the view measures. */
  railLayoutOverride?: AnnotationRailLayout | null
  /** By default, when `annotations` is empty. */
  showEmptyNotes?: boolean
}

export interface ReaderAgents {
  agents: readonly AgentPublicIdentity[]
  pendingAnnotationAgents: ReadonlyMap<string, readonly AgentPublicIdentity[]>
  personaAgents: readonly AgentPublicIdentity[]
}

export interface ReaderToc {
  /** Lies over the text even where there is room to stand beside it. */
  floats?: boolean
  items: readonly TocItem[]
  activeIndex: number | null
  annotationStats: ReadonlyMap<number, TocAnnotationStats>
  open: boolean
}

export interface ReaderToolbarInput {
  articleAction?: ReactNode
  articleLeadingVisual?: ReactNode
  /** The reader's own part of the floating toolbar. */
  controls?: ReactNode
  headerMeta?: { title?: string; byline?: string; dateLabel?: string; hasCover?: boolean }
  notesExport?: NotesExport
  readingProgress: number | ReadingProgressSource
  search?: ReaderSearchModel
}

export interface NotesExport {
  buildMarkdown: () => string
  disabled: boolean
  fileName: string
}

/** A ratio that can change on every scroll without the whole view being drawn again. */
export interface ReadingProgressSource {
  subscribe: (listener: () => void) => () => void
  getSnapshot: () => number
}

export type ReaderAnnotationActions = Omit<SourceReaderAdapter['navigation'], 'onScrollToHeading'> &
  Pick<SourceReaderAdapter, 'onHighlightClick' | 'onAnnotationLayoutChange'> & {
    onChangeAnnotationColor: (annotationId: string, color: string) => Promise<void>
    onClearActiveAnnotation: () => void
    onCreateAnnotation: (note: string) => Promise<void>
    onDeleteAnnotation: (annotationId: string) => Promise<void>
    /** The only one that rejects when its save fails, so that the editor can stay open. */
    onEditComment: (annotationId: string, commentId: string, content: string) => Promise<void>
    onFocusAnnotation: (annotationId: string) => void
    onOpenAnnotationDiscussion: (annotationId: string, sourceRect: SourceRect) => void
  }

export type ReaderSelectionActions = NonNullable<SourceReaderAdapter['selection']> & {
  onAskSelection: (action: SelectionAction, source?: ChatActivationSource) => void
  onCancelComposer: () => void
  onClearSelection: () => void
  onCloseHighlightChoice: () => void
  onCopySelection: (action: SelectionAction) => Promise<void>
  onFindRelated: (action: SelectionAction) => void
  onHighlightSelection: (action: SelectionAction) => Promise<void>
  onOpenComposer: (action: SelectionAction) => void
}

export interface ReaderShellActions {
  onClose: () => void
  /** A press beside the table of contents while it floats over the text. */
  onCloseResponsivePanels: () => void
}

export type SourceRect = Pick<DOMRect, 'x' | 'y' | 'width' | 'height'>

export interface AnnotationTotals {
  annotations: number
  distillations: number
}

export type SelectionHandle = 'start' | 'end'

export interface SelectionHandlePoint {
  handle: SelectionHandle
  clientX: number
  clientY: number
}

/** The open selection menu. */
export interface SelectionAction extends ComposerRequest {
  adjustable?: boolean
  /** The end that follows the pointer during a drag. */
  draggingHandle?: SelectionHandle
  /** The lines run downwards. */
  vertical?: boolean
}

export interface ComposerRequest {
  x: number
  y: number
  anchor: AnnotationAnchor
  /** The selected text starts at the right, and so does its start handle. */
  rightToLeft?: boolean
}

/** The open choice among the highlights under one click. */
export interface HighlightChoice {
  x: number
  y: number
  annotationIds: readonly string[]
}

export type NavigationDirection = 'previous' | 'next'

export interface AnnotationNavigationRequest {
  activeId: string | null
  annotations: readonly Annotation[]
}

export interface AnnotationNavigation {
  /** Counted from 1; 0 without highlights. */
  currentIndex: number
  previousId: string | null
  nextId: string | null
  totalCount: number
}

export interface AnnotationRailLayout {
  mode: 'both' | 'left' | 'right' | 'stacked'
  articleWidth?: number
  articleCenterX: number
  leftRailLeft: number
  rightRailLeft: number
  railWidth: number
  /** Given by readers that page inside a fixed viewport; it places the empty rail's message. */
  viewportHeight?: number
}

export interface ReaderSearchMatch {
  id: string
  start: number
  end: number
}

export interface ReaderSearchModel {
  activeMatchIndex: number
  limited: boolean
  matches: readonly ReaderSearchMatch[]
  open: boolean
  preparing: boolean
  query: string
  onClose: () => void
  onNextMatch: () => void
  onOpen: () => void
  onPreviousMatch: () => void
  onQueryChange: (query: string) => void
}
