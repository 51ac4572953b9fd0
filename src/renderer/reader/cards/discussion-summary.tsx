import { Lightbulb } from 'lucide-react'
import type { AnnotationPersona, AuthorAgent } from '#core/reader/authors.ts'
import { AvatarBadge } from '#renderer/app/kit/avatar.tsx'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { participantNames, type CardDiscussion } from './card-discussion.ts'
import './discussion-summary.css'

interface DiscussionSummaryProps {
  discussion: CardDiscussion
  id: string
  pendingAgents: readonly AuthorAgent[]
}

const MAX_FOOTER_AUTHORS = 4

/** How many thoughts a highlight has, which agents wrote on it and which are writing. */
export function DiscussionSummary({ discussion, id, pendingAgents }: DiscussionSummaryProps) {
  const { t } = useTexts()
  const labels = useReaderLabels()
  const busy = pendingAgents.length > 0
  const count = discussion.threadCount + pendingAgents.length
  const participation = labels.assistantParticipationSummary(
    participantNames(discussion, pendingAgents),
    busy,
  )
  return (
    <div
      id={id}
      className={classNames('reader-note-summary', count === 0 && 'is-empty')}
      role="group"
      aria-label={[labels.thoughtSummary(count), participation].join(t('readerUi.nameSeparator'))}
      aria-busy={busy}
    >
      <span className="reader-note-count" role="img" aria-label={labels.thoughtSummary(count, busy)}>
        <Lightbulb size={14} />
        {count}
      </span>
      <AuthorStack authors={[...discussion.participants.values()]} />
      <AuthorStack pending authors={pendingAgents.map(pendingAuthor)} />
    </div>
  )
}

function pendingAuthor({ annotationColor, avatar, nickname, username }: AuthorAgent): AnnotationPersona {
  const [fallback = ''] = nickname
  return { avatar, color: annotationColor, fallback, nickname, username }
}

function AuthorStack({ authors, pending = false }: { authors: AnnotationPersona[]; pending?: boolean }) {
  const { t } = useTexts()
  if (authors.length === 0) return null
  const names = authors.map(({ nickname }) => nickname).join(t('readerUi.nameSeparator'))
  return (
    <span
      className={classNames('reader-note-authors', pending && 'is-pending')}
      role="img"
      aria-label={pending ? `${names} ${t('readerUi.annotationProcessing')}` : names}
    >
      {authors.slice(0, MAX_FOOTER_AUTHORS).map(({ avatar, color, fallback }, index) => (
        <span key={index} style={{ '--reader-avatar-color': color }}>
          <AvatarBadge avatar={avatar} fallback={fallback} />
        </span>
      ))}
      {authors.length > MAX_FOOTER_AUTHORS && <small>+{authors.length - MAX_FOOTER_AUTHORS}</small>}
    </span>
  )
}
