import { Layers, MessageCircle } from 'lucide-react'
import { memo, useMemo, useRef, useState, type MouseEvent } from 'react'
import { isEditableUserComment } from '#core/reader/annotations.ts'
import type { AuthorAgent } from '#core/reader/authors.ts'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { textLanguage } from '#renderer/common/item-display.ts'
import type { DistillationAnimation } from '#renderer/reader/bookcase-props.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import type { CardActions } from './card-actions.ts'
import { cardDiscussion } from './card-discussion.ts'
import { CardMenu } from './card-menu.tsx'
import { DiscussionSummary } from './discussion-summary.tsx'
import { ReaderRelativeTime } from './relative-time.tsx'
import { ThoughtEditor } from './thought-editor.tsx'
import { setThoughtEdit, useThoughtEdit } from './thought-edits.ts'

interface FaceProps {
  actions: CardActions
  active: boolean
  annotation: Annotation
  color: string
  ordinal?: number
}

interface AnnotationFaceProps extends FaceProps {
  agents: readonly AuthorAgent[]
  pendingAgents?: readonly AuthorAgent[]
  userProfile: UserProfile
}

/** The reader's thought, or the quote when there is none, and who takes part in the discussion. */
export const AnnotationFace = memo(function AnnotationFace(props: AnnotationFaceProps) {
  const { actions, agents, annotation, ordinal, pendingAgents = [], userProfile } = props
  const labels = useReaderLabels()
  const faceRef = useRef<HTMLDivElement>(null)
  const { comments } = annotation
  const discussion = useMemo(
    () => cardDiscussion(comments, userProfile, agents),
    [comments, userProfile, agents],
  )
  const thought = discussion.firstThought
  const editable = thought && isEditableUserComment(thought, userProfile) ? thought : null
  const edit = useThoughtEdit(editable?.id)
  // An edit that comes back with its page must not take the keys that turn pages.
  const [startedHere, setStartedHere] = useState(false)

  function startEdit({ id, content }: Comment) {
    setThoughtEdit(id, edit ?? { draft: content, saving: false })
    setStartedHere(true)
    // A card that grows can join a stack, and only the active one is sure to stay in front there.
    if (!props.active) actions.onFocusAnnotation(annotation.id)
  }

  function endEdit({ id }: Comment) {
    const face = faceRef.current
    if (face?.contains(document.activeElement) || document.activeElement === document.body) {
      face?.querySelector<HTMLElement>('.reader-note-menu-button')?.focus({ preventScroll: true })
    }
    setThoughtEdit(id, null)
  }

  const openDiscussion = discussionOpener(props)
  const summaryId = `annotation-${annotation.id}-thought-summary`
  return (
    <div ref={faceRef} className="reader-note-face is-annotation">
      <header>
        {ordinal && <b>{ordinal}</b>}
        <ReaderRelativeTime value={annotation.createdAt} />
        <CardMenu
          {...menuProps(props)}
          label={labels.openHighlightActions}
          onEdit={editable ? () => startEdit(editable) : undefined}
        />
      </header>
      {editable && edit ? (
        <ThoughtEditor
          content={editable.content}
          edit={edit}
          takesFocus={startedHere}
          onChange={(next) => setThoughtEdit(editable.id, next)}
          onClose={() => endEdit(editable)}
          onSave={(content) => actions.onEditComment(annotation.id, editable.id, content)}
        />
      ) : (
        <CardText quote={!thought} text={thought?.content ?? annotation.anchor.exact} />
      )}
      <footer>
        <DiscussionSummary id={summaryId} discussion={discussion} pendingAgents={pendingAgents} />
        <button
          type="button"
          className="reader-note-open"
          aria-describedby={summaryId}
          onClick={openDiscussion}
        >
          <MessageCircle size={14} />
          {labels.enterDiscussion}
        </button>
      </footer>
    </div>
  )
})

/** The published distillation, or the one that an animation brings or takes. */
export const DistillationFace = memo(function DistillationFace(
  props: FaceProps & { overlay: DistillationAnimation['overlayDistillation'] },
) {
  const { annotation, ordinal, overlay } = props
  const { distillation } = annotation
  const labels = useReaderLabels()
  const time =
    overlay?.updatedAt ||
    overlay?.publishedAt ||
    distillation?.updatedAt ||
    distillation?.publishedAt ||
    annotation.updatedAt
  return (
    <div className="reader-note-face is-distillation">
      <header>
        {ordinal && <b>{ordinal}</b>}
        <span className="reader-note-tag">
          <Layers size={13} />
          {labels.distillations}
        </span>
        <CardMenu
          {...menuProps(props)}
          label={labels.openDistillationActions}
          onOpenDiscussion={discussionOpener(props)}
        />
      </header>
      <CardText text={overlay?.content.trim() || distillation?.content.trim() || ''} />
      {time && (
        <footer>
          <ReaderRelativeTime value={time} />
        </footer>
      )}
    </div>
  )
})

function CardText({ quote = false, text }: { quote?: boolean; text: string }) {
  return (
    <p className={classNames('reader-note-text', quote && 'is-quote')} dir="auto" lang={textLanguage(text)}>
      {text}
    </p>
  )
}

function menuProps({ actions, annotation, color }: FaceProps) {
  return {
    color,
    onChangeColor: (chosen: string) => void actions.onChangeAnnotationColor(annotation.id, chosen),
    onDelete: () => void actions.onDeleteAnnotation(annotation.id),
  }
}

function discussionOpener({ actions, active, annotation }: FaceProps) {
  return (event: MouseEvent) => {
    const { x, y, width, height } = event.currentTarget.getBoundingClientRect()
    if (!active) actions.onScrollToHighlight(annotation.id)
    actions.onOpenAnnotationDiscussion(annotation.id, { x, y, width, height })
  }
}
