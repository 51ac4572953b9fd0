import { useMemo, useReducer } from 'react'
import type { AgentPublicIdentity } from '#shared/agents/agents.ts'

interface PendingAgent {
  agent: AgentPublicIdentity
  /** Replies of this agent that are still running. */
  count: number
}

type PendingAgents = ReadonlyMap<string, ReadonlyMap<string, PendingAgent>>

type PendingAgentsEvent =
  | { type: 'agentStarted'; annotationId: string; agent: AgentPublicIdentity }
  | { type: 'agentFinished'; annotationId: string; agentId: string }
  | { type: 'annotationCleared'; annotationId: string }
  | { type: 'allCleared' }

function pendingAgentsReducer(state: PendingAgents, event: PendingAgentsEvent): PendingAgents {
  if (event.type === 'allCleared') return state.size > 0 ? new Map() : state
  const agents = new Map(state.get(event.annotationId))
  switch (event.type) {
    case 'agentStarted':
      agents.set(event.agent.id, { agent: event.agent, count: (agents.get(event.agent.id)?.count ?? 0) + 1 })
      break
    case 'agentFinished': {
      const pending = agents.get(event.agentId)
      if (!pending) return state
      if (pending.count > 1) agents.set(event.agentId, { ...pending, count: pending.count - 1 })
      else agents.delete(event.agentId)
      break
    }
    case 'annotationCleared':
      if (agents.size === 0) return state
      agents.clear()
  }
  const next = new Map(state).set(event.annotationId, agents)
  if (agents.size === 0) next.delete(event.annotationId)
  return next
}

/** Which agents are still writing on which annotation, in the order they started. */
export function usePendingAnnotationAgents() {
  const [state, dispatch] = useReducer(pendingAgentsReducer, new Map())
  const pendingAnnotationAgents = useMemo(
    () => new Map([...state].map(([id, agents]) => [id, [...agents.values()].map(({ agent }) => agent)])),
    [state],
  )
  const operations = useMemo(
    () => ({
      addPendingAnnotationAgent: (annotationId: string, agent: AgentPublicIdentity) =>
        dispatch({ type: 'agentStarted', annotationId, agent }),
      removePendingAnnotationAgent: (annotationId: string, agentId: string) =>
        dispatch({ type: 'agentFinished', annotationId, agentId }),
      clearPendingAnnotationAgents: (annotationId: string) =>
        dispatch({ type: 'annotationCleared', annotationId }),
      clearAllPendingAnnotationAgents: () => dispatch({ type: 'allCleared' }),
    }),
    [],
  )
  return { pendingAnnotationAgents, ...operations }
}
