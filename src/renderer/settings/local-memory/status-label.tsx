import type { ReactNode } from 'react'
import type { ReadingMemoryStatusSnapshot as Snapshot } from '#shared/reading-memory-model.ts'

type State = Snapshot['model']['status'] | Snapshot['projection']['state'] | Snapshot['semantic']['state']

const tones = {
  checking: 'active',
  downloading: 'active',
  building: 'active',
  rebuilding: 'active',
  stale: 'active',
  unsupported: 'idle',
  'not-installed': 'idle',
  not_installed: 'idle',
  not_built: 'idle',
  paused: 'idle',
  available: 'ready',
  failed: 'error',
} satisfies Record<State | 'paused', string>

export function StatusLabel(props: { state: keyof typeof tones; role?: 'status'; children: ReactNode }) {
  const { state, ...rest } = props
  return <span className="local-memory-status" data-tone={tones[state]} {...rest} />
}
