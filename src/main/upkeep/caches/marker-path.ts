import { join } from 'node:path'

export const chromiumCacheMaintenanceMarkerPath = (userData: string) =>
  join(userData, 'maintenance/chromium-cache-maintenance.json')
