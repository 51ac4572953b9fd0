import { createStoreContext } from '#renderer/app/state/store-context.tsx'
import type { DesktopStoreState } from './desktop-store.ts'

export const {
  Provider: DesktopStoreProvider,
  useApi: useDesktopStoreApi,
  useOptionalApi: useOptionalDesktopStoreApi,
  useSelection: useDesktopStore,
} = createStoreContext<DesktopStoreState>('DesktopStoreProvider')
