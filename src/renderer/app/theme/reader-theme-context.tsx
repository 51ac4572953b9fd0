import { createContext, use, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/shallow'
import type { ReaderThemeStore } from './reader-theme-store.ts'
import { themeRegistry } from './themes.ts'

const ReaderThemeStoreContext = createContext<ReaderThemeStore | null>(null)

export function ReaderThemeStoreProvider({
  store,
  children,
}: {
  store: ReaderThemeStore
  children: ReactNode
}) {
  return <ReaderThemeStoreContext value={store}>{children}</ReaderThemeStoreContext>
}

export function useReaderThemeController() {
  const store = use(ReaderThemeStoreContext)
  if (!store) throw new Error('ReaderThemeStoreProvider is missing')
  return useStore(
    store,
    useShallow(({ activeThemeId, themePreference, selectThemePreference }) => {
      const { reader, meta } = themeRegistry[activeThemeId]
      return { activeThemeId, themePreference, selectThemePreference, readerTheme: reader, tone: meta.tone }
    }),
  )
}
