import { isDeepStrictEqual } from 'node:util'
import { eq, sql } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { agents } from '#main/db/schema.ts'
import { normalizeAnnotationDensity, type AgentRow } from '#main/store/normalizers/agent.ts'
import { agentPersonalities } from '#shared/agents/agent-presets.ts'
import type { AgentPersonality } from '#shared/agents/personas/persona.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { AppSettings } from '#shared/settings-types.ts'

type ProviderRoutes = Pick<AppSettings, 'readingAssistantProviderId' | 'defaultProviderId'>

export function upsertAgent(db: StoreDatabase, agent: Agent): void {
  const { id, createdAt, ...fields } = { ...agent, presetId: agent.presetId ?? null }
  db.insert(agents)
    .values({ id, createdAt, ...fields })
    .onConflictDoUpdate({ target: agents.id, set: fields })
    .run()
}

export function deleteAgentRow(db: StoreDatabase, id: string): void {
  db.delete(agents).where(eq(agents.id, id)).run()
}

/** Every agent row, after each built-in persona got its own. Without a provider there can be none. */
export function ensurePresetAgents(
  db: StoreDatabase,
  providerRows: { id: string }[],
  settings: ProviderRoutes,
): AgentRow[] {
  const rows = readAgentRows(db)
  const providerId = defaultAgentProviderId(providerRows, settings)
  if (providerId === undefined) return rows

  const now = new Date().toISOString()
  let written = false
  for (const persona of agentPersonalities) {
    const existing = rows.findLast((row) => row.presetId === persona.id)
    const wanted = presetAgent(persona, existing, providerId, now)
    if (isDeepStrictEqual(existing, wanted)) continue
    upsertAgent(db, wanted)
    written = true
  }
  return written ? readAgentRows(db) : rows
}

function readAgentRows(db: StoreDatabase): AgentRow[] {
  return db
    .select()
    .from(agents)
    .orderBy(sql`rowid`)
    .all()
}

function defaultAgentProviderId(
  providerRows: { id: string }[],
  settings: ProviderRoutes,
): string | undefined {
  const routed = [settings.readingAssistantProviderId, settings.defaultProviderId].find((id) =>
    providerRows.some((row) => row.id === id),
  )
  return routed ?? providerRows[0]?.id
}

/** Of a built-in agent the reader decides only the enablement, provider, colour and density. */
function presetAgent(
  persona: AgentPersonality,
  existing: AgentRow | undefined,
  providerId: string,
  now: string,
): Agent {
  return {
    id: existing?.id ?? `agent_${persona.id.replaceAll(/\W/g, '_')}`,
    kind: persona.kind,
    presetId: persona.id,
    enabled: existing?.enabled ?? persona.defaultEnabled,
    providerId: existing?.providerId || providerId,
    nickname: persona.name,
    username: persona.name,
    avatar: persona.name.charAt(0),
    annotationColor: existing?.annotationColor || persona.defaultColor,
    annotationDensity: normalizeAnnotationDensity(existing?.annotationDensity) ?? 'medium',
    temperature: persona.temperature,
    soul: persona.soul,
    createdAt: existing?.createdAt ?? now,
    updatedAt: existing?.updatedAt ?? now,
  }
}
