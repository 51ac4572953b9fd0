import { useStore } from 'zustand'
import { shownTexts } from './i18n.ts'

/** Texts for a component, which renders again when the language changes. */
export const useTexts = () => useStore(shownTexts)
