import { useStore } from 'zustand'
import { openArticleDiscussion } from '#renderer/app/state/actions/discussion-actions.ts'
import { useReaderState } from '#renderer/reader/reader-context.ts'
import type { Agent } from '#shared/agents/agents.ts'
import { discussionDock } from './minimized-windows.ts'

export function DiscussionDock({ agents }: { agents: Agent[] }) {
  const { article, user } = useReaderState((state) => ({ article: state.article, user: state.user }))
  const { capsules, corner, windows } = useStore(discussionDock)
  const ofArticle = windows.filter(({ articleId }) => articleId === article.id)
  if (!capsules || ofArticle.length === 0) return null
  return (
    <capsules.AnnotationDiscussionCapsules
      agents={agents}
      article={article}
      userProfile={user}
      windows={ofArticle}
      corner={corner}
      onDock={(next) => discussionDock.setState({ corner: next })}
      onOpen={openArticleDiscussion}
    />
  )
}
