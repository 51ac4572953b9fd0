import { buildAgentRecord } from './agents/agent-record.ts'
import { deleteAgentRow, ensurePresetAgents, upsertAgent } from './agents/agent-repository.ts'
import type { StoreDatabase } from '#main/db/connection.ts'
import { readProviderRows } from './agents/provider-repository.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { AgentStorePatch, DesktopStore } from '#shared/library.ts'
import { rowToAgent } from './normalizers/agent.ts'
import { rowToProvider } from './normalizers/provider.ts'
import { migratedDatabase } from './provider-key-migration.ts'
import { readSettings } from './settings-repository.ts'

/** What every agent run needs. */
export type AgentRuntimeContext = Pick<DesktopStore, 'settings' | 'providers' | 'agents'>

export async function readAgentRuntimeContext(): Promise<AgentRuntimeContext> {
  return readAgentRuntimeContextRows(await migratedDatabase())
}

export async function saveAgent(input: Partial<Agent>): Promise<AgentStorePatch> {
  const db = await migratedDatabase()
  upsertAgent(db, buildAgentRecord(input, readAgentRuntimeContextRows(db), new Date().toISOString()))
  return readAgentStorePatch(db)
}

/** The agent of a built-in persona comes back at once, with the persona's defaults. */
export async function deleteAgent(id: string): Promise<AgentStorePatch> {
  const db = await migratedDatabase()
  deleteAgentRow(db, id)
  return readAgentStorePatch(db)
}

export function readAgentRuntimeContextRows(db: StoreDatabase): AgentRuntimeContext {
  const settings = readSettings(db)
  const providerRows = readProviderRows(db)
  const agents = ensurePresetAgents(db, providerRows, settings).map(rowToAgent)
  return { settings, providers: providerRows.map(rowToProvider), agents }
}

function readAgentStorePatch(db: StoreDatabase): AgentStorePatch {
  return { agents: readAgentRuntimeContextRows(db).agents }
}
