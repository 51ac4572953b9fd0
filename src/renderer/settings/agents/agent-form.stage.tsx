import { useState } from 'react'
import type { Stage } from '#renderer/app/kit/stage.ts'
import type { Agent } from '#shared/agents/agents.ts'
import { AgentForm } from './agent-form.tsx'

function EditedAgent() {
  const [draft, setDraft] = useState<Partial<Agent>>({ nickname: '林知微', enabled: true })
  return (
    <div style={{ maxWidth: 640, margin: '32px auto' }}>
      <AgentForm draft={draft} error="" onChange={setDraft} />
    </div>
  )
}

export default { render: () => <EditedAgent /> } satisfies Stage
