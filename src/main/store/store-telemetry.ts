import type { ReadableDatabase, WritableDatabase } from '#main/db/handle.ts'
import { upsertRow } from '#main/db/rows.ts'

export interface TelemetryState {
  installId: string
  lastHeartbeatDay: string | null
}

export function readTelemetryEnabled(db: ReadableDatabase): boolean {
  return db.value('select telemetry_enabled from app_settings') !== 0
}

export function readTelemetryState(db: ReadableDatabase): TelemetryState | undefined {
  return db.get('select install_id as installId, last_heartbeat_day as lastHeartbeatDay from telemetry_state')
}

export function upsertTelemetryState(
  db: WritableDatabase,
  { installId, lastHeartbeatDay }: TelemetryState,
): void {
  upsertRow(db, 'telemetry_state', {
    id: 'default',
    install_id: installId,
    last_heartbeat_day: lastHeartbeatDay,
    updated_at: new Date().toISOString(),
  })
}
