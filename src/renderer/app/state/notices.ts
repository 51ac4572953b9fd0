import { useStore } from 'zustand'
import { createIsland, displayedNotice } from './notices-store.ts'

const island = createIsland()

/** Posts the notices of this window. */
export const appToast = island.toast
export const islandControls = island.controls

export const useIslandNotice = () => useStore(island.store, displayedNotice)
export const useIslandShape = () => useStore(island.store, (state) => state.shape)
