import { useReducer, useRef } from 'react'
import { t } from '#renderer/app/texts/i18n.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { DesktopStore } from '#shared/library.ts'

interface AgentSave {
  agentSaveState: 'idle' | 'saving' | 'saved'
  agentSaveError: string
}

type AgentSaveEvent =
  | { type: 'saveStarted' | 'saveSucceeded' | 'savedNoticeExpired' }
  | { type: 'saveFailed'; error: string }

type AgentList = Pick<DesktopStore, 'agents'>

const SAVED_NOTICE_MS = 800

/** Switches agents on and off. `toggleAgent` never fails: it reports through `agentSaveError`. */
export function useAppAgentActions(
  applySettingsPatch: (patch: AgentList) => unknown,
  saveAgent: (agent: Agent) => Promise<AgentList>,
) {
  const [save, dispatch] = useReducer(agentSaveReducer, { agentSaveState: 'idle', agentSaveError: '' })
  const savedNotice = useRef<ReturnType<typeof setTimeout>>(undefined)

  async function toggleAgent(agent: Agent) {
    clearTimeout(savedNotice.current)
    dispatch({ type: 'saveStarted' })
    try {
      applySettingsPatch(await saveAgent({ ...agent, enabled: !agent.enabled }))
      dispatch({ type: 'saveSucceeded' })
      savedNotice.current = setTimeout(() => dispatch({ type: 'savedNoticeExpired' }), SAVED_NOTICE_MS)
    } catch (error) {
      dispatch({ type: 'saveFailed', error: error instanceof Error ? error.message : t('common.saveFailed') })
    }
  }

  return { ...save, toggleAgent }
}

function agentSaveReducer(state: AgentSave, event: AgentSaveEvent): AgentSave {
  switch (event.type) {
    case 'saveStarted':
      return { agentSaveState: 'saving', agentSaveError: '' }
    case 'saveSucceeded':
      return { agentSaveState: 'saved', agentSaveError: '' }
    case 'saveFailed':
      return { agentSaveState: 'idle', agentSaveError: event.error }
    case 'savedNoticeExpired':
      return { ...state, agentSaveState: 'idle' }
  }
}
