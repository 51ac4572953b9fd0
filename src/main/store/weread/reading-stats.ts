import { desc } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/handle.ts'
import { wereadReadingStats } from '#main/db/schema.ts'
import { normalizeWeReadReadingStats } from '#main/store/normalizers/weread-stats.ts'
import { definedFields } from '#shared/defined-fields.ts'
import { memberOf } from '#shared/runtime-guards.ts'
import {
  WEREAD_STATS_MODES,
  type WeReadReadingStatsSnapshot,
  type WeReadReadingStatsState,
} from '#shared/sources/weread-stats.ts'

export function readStatsState(db: StoreDatabase): WeReadReadingStatsState {
  const rows = db.select().from(wereadReadingStats).orderBy(desc(wereadReadingStats.fetchedAt)).all()
  return {
    snapshots: rows.map((row) =>
      definedFields<WeReadReadingStatsSnapshot>({
        id: row.id,
        mode: memberOf(WEREAD_STATS_MODES, row.mode) ?? 'overall',
        periodStart: row.periodStart,
        sourceBaseTime: row.sourceBaseTime ?? undefined,
        data: normalizeWeReadReadingStats(row.data),
        fetchedAt: row.fetchedAt,
      }),
    ),
  }
}

export function writeStatsSnapshot(db: StoreDatabase, snapshot: WeReadReadingStatsSnapshot): void {
  const set = { ...snapshot, updatedAt: new Date().toISOString() }
  db.insert(wereadReadingStats).values(set).onConflictDoUpdate({ target: wereadReadingStats.id, set }).run()
}
