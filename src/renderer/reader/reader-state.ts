import { publicAnnotationAgents, publicPersonaAgents } from '#renderer/app/state/agents/public-agents.ts'
import type { TextEdit } from '#renderer/common/text-edit.ts'
import type { AgentPublicIdentity } from '#shared/agents/agents.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { AppSettings } from '#shared/settings-types.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import type { ChatPresence } from './chat/chat-presence.ts'
import type { DistillationAnimation } from './distillation-turn.ts'
import type { ReaderSearchState } from './search/search-state.ts'
import type { SelectionState, ThoughtLaidAside } from './selection/selection-state.ts'

/** Everything about an open item that does not depend on its source. */
export interface ReaderState extends SelectionState, ReaderPeople {
  /** As it is shown: what a card has still to act out is kept back. */
  article: Article
  /** In the order of their places. */
  annotations: readonly Annotation[]
  /** The annotation whose card is open. */
  activeId: string | null
  /** An annotation that the source is to bring into view, once. */
  focusId: string | null
  /** Their lines are being drawn. */
  newIds: ReadonlySet<string>
  thoughtsLaidAside: readonly ThoughtLaidAside[]
  /** The thoughts that are being edited on their cards, by comment. */
  edits: Readonly<Record<string, ThoughtEdit>>
  animation: DistillationAnimation | null
  chat: ChatPresence
  search: ReaderSearchState
  contentsOpen: boolean
  /** A passing word under the title. */
  status: string
  settings: AppSettings
}

export interface ReaderPeople {
  user: UserProfile
  /** Those that may be asked. */
  agents: readonly AgentPublicIdentity[]
  /** All, since one that rests now may have answered before. */
  personas: readonly AgentPublicIdentity[]
  /** Both, for the notes and their colours: whoever may be asked goes before one that rests and has the same name. */
  authors: readonly AgentPublicIdentity[]
}

export interface ThoughtEdit extends TextEdit {
  saving: boolean
}

type Surroundings = Pick<DesktopStore, 'agents' | 'settings' | 'user'>

export function readerSurroundings({ agents, settings, user }: Surroundings) {
  const active = publicAnnotationAgents(agents, settings.uiLanguage)
  const personas = publicPersonaAgents(agents, settings.uiLanguage)
  return { user, settings, agents: active, personas, authors: [...active, ...personas] }
}

export function sameSurroundings(a: Surroundings, b: Surroundings): boolean {
  return a.agents === b.agents && a.settings === b.settings && a.user === b.user
}
