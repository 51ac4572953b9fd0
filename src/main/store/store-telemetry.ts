import { getDatabase } from '#main/db/connection.ts'
import { appSettings, telemetryState } from '#main/db/schema.ts'

export interface TelemetryState {
  installId: string
  lastHeartbeatDay: string | null
}

export function readTelemetryEnabled(): boolean {
  return (
    getDatabase().select({ enabled: appSettings.telemetryEnabled }).from(appSettings).get()?.enabled ?? true
  )
}

export function readTelemetryState(): TelemetryState | undefined {
  return getDatabase().select().from(telemetryState).get()
}

export function upsertTelemetryState({ installId, lastHeartbeatDay }: TelemetryState): void {
  const row = { id: 'default', installId, lastHeartbeatDay, updatedAt: new Date().toISOString() }
  getDatabase()
    .insert(telemetryState)
    .values(row)
    .onConflictDoUpdate({ target: telemetryState.id, set: row })
    .run()
}
