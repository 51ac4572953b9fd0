import type { agents } from '#main/db/schema.ts'
import { agentKinds, annotationDensities, type Agent } from '#shared/agents/agents.ts'
import { clamp } from '#shared/clamp.ts'
import { definedFields } from '#shared/defined-fields.ts'
import { memberOf } from '#shared/runtime-guards.ts'
import { cutHandle } from './user.ts'

export type AgentRow = typeof agents.$inferSelect

export const defaultAgentColor = '#8ab6d6'

export const normalizeAgentKind = (value: unknown) => memberOf(agentKinds, value)
export const normalizeAnnotationDensity = (value: unknown) => memberOf(annotationDensities, value)

export function normalizeAgentUsername(value: string, fallback = 'agent'): string {
  return cutHandle(value.trim().replace(/^@/, '').replaceAll(/\s/g, '')) || fallback
}

export function normalizeTemperature(value: unknown): number {
  const temperature = Number(value)
  return Number.isFinite(temperature) ? clamp(temperature, 0, 1) : 0.5
}

export function rowToAgent(row: AgentRow): Agent {
  return definedFields<Agent>({
    ...row,
    kind: normalizeAgentKind(row.kind) ?? 'annotation',
    presetId: row.presetId || undefined,
    annotationColor: row.annotationColor || defaultAgentColor,
    annotationDensity: normalizeAnnotationDensity(row.annotationDensity) ?? 'medium',
    temperature: normalizeTemperature(row.temperature),
  })
}
