import { useStore } from 'zustand'
import { openArticleDiscussion } from '#renderer/app/state/actions/discussion-actions.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import { discussionDock } from './minimized-windows.ts'

interface DiscussionDockProps {
  agents: Agent[]
  article: Article
  userProfile: UserProfile
}

export function DiscussionDock({ agents, article, userProfile }: DiscussionDockProps) {
  const { capsules, corner, windows } = useStore(discussionDock)
  const ofArticle = windows.filter(({ articleId }) => articleId === article.id)
  if (!capsules || ofArticle.length === 0) return null
  return (
    <capsules.AnnotationDiscussionCapsules
      agents={agents}
      article={article}
      userProfile={userProfile}
      windows={ofArticle}
      corner={corner}
      onDock={(next) => discussionDock.setState({ corner: next })}
      onOpen={openArticleDiscussion}
    />
  )
}
