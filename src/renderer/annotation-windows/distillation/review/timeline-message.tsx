import { Check, Eye, RotateCcw, X } from 'lucide-react'
import { memo } from 'react'
import {
  useDistillation,
  useDistillationController,
} from '#renderer/annotation-windows/distillation/controller/context.ts'
import { previewHolds } from '#renderer/annotation-windows/distillation/controller/state.ts'
import type { Participants } from '#renderer/annotation-windows/distillation/window-store.ts'
import { RelativeTime } from '#renderer/annotation-windows/window/relative-time.tsx'
import { AvatarBadge } from '#renderer/app/kit/avatar.tsx'
import { Button } from '#renderer/app/kit/button.tsx'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { DistillationProposal, DistillationReviewMessage } from '#shared/annotations.ts'
import { ReviewMessageBody } from './message-body.tsx'
import { ProposalCard, ProposalList } from './proposal-card.tsx'

interface TimelineMessageProps {
  message: DistillationReviewMessage
  participants: Participants
}

export const ReviewTimelineMessage = memo(function ReviewTimelineMessage(props: TimelineMessageProps) {
  const { message, participants } = props
  const { t } = useTexts()
  const { author, proposals = [] } = message
  const isUser = author.kind === 'user'
  const speaker = isUser
    ? participants.user
    : (participants.agents.find(({ id }) => id === author.agentId) ?? author)
  const name =
    speaker.nickname || (isUser ? t('common.me') : speaker.username || t('sedimentation.reviewAssistant'))

  return (
    <article
      className={classNames(
        'annotation-sedimentation-review-message',
        isUser ? 'is-user' : 'is-assistant',
        message.status === 'failed' && 'is-failed',
      )}
    >
      <AvatarBadge avatar={speaker.avatar} fallback={Array.from(name)[0]} />
      <header>
        <strong>{name}</strong>
        <RelativeTime value={message.createdAt} />
      </header>
      <div className="annotation-sedimentation-review-bubble">
        <ReviewMessageBody message={message} placeholder={t('sedimentation.reviewing')} />
      </div>
      <ProposalList proposals={isUser ? [] : proposals}>
        {(proposal) => <ReviewProposal key={proposal.id} message={message} proposal={proposal} />}
      </ProposalList>
    </article>
  )
})

function ReviewProposal(props: { message: DistillationReviewMessage; proposal: DistillationProposal }) {
  const { message, proposal } = props
  const { id, status } = proposal
  const { t } = useTexts()
  const { review } = useDistillationController()
  const previewed = useDistillation(({ preview }) => previewHolds(preview, id))
  // React updates one button instead of replacing it, so that it keeps the focus.
  const ignoreOrRestore =
    status === 'ignored' ? (
      <Button variant="secondary" onClick={() => review.restoreProposal(message.id, id)}>
        <RotateCcw size={14} />
        {t('sedimentation.restoreProposal')}
      </Button>
    ) : (
      <Button variant="ghost" onClick={() => review.ignoreProposal(message.id, id)}>
        <X size={14} />
        {t('sedimentation.ignoreProposal')}
      </Button>
    )

  return (
    <ProposalCard proposal={proposal} showsDiff={status === 'pending' && !previewed}>
      {status === 'pending' && (
        <Button variant="secondary" onClick={() => review.previewProposals(message, id)}>
          <Eye size={14} />
          {t(previewed ? 'sedimentation.locateChange' : 'sedimentation.previewProposal')}
        </Button>
      )}
      {status !== 'accepted' && !previewed && ignoreOrRestore}
      {status === 'accepted' && (
        <span>
          <Check size={13} />
          {t('sedimentation.acceptedProposal')}
        </span>
      )}
    </ProposalCard>
  )
}
