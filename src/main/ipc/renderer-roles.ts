import type { RendererRole } from '#shared/app.ts'
import type { ShellWindow } from '#shell/types.ts'

/** Says both who may ask and who is told, so that a window is trusted for both or for neither. */
export interface RendererRoleRegistry {
  /** Returns the operation that takes the role away again. */
  register(role: RendererRole, window: ShellWindow): () => void
  roleOf(id: number): RendererRole | undefined
  liveEntries(): RoleEntry[]
}

interface RoleEntry {
  role: RendererRole
  window: ShellWindow
}

export function createRendererRoleRegistry(): RendererRoleRegistry {
  const entries = new Map<number, RoleEntry>()
  return {
    register(role, window) {
      entries.set(window.id, { role, window })
      return () => {
        if (entries.get(window.id)?.window === window) entries.delete(window.id)
      }
    },
    roleOf(id) {
      if (entries.get(id)?.window.closed) entries.delete(id)
      return entries.get(id)?.role
    },
    liveEntries() {
      for (const [id, entry] of entries) if (entry.window.closed) entries.delete(id)
      return [...entries.values()]
    },
  }
}
