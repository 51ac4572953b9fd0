import type { WeReadReadingStatsQuery, WeReadReadingStatsState } from '#shared/sources/weread-stats.ts'
import type {
  WeReadBookDetail,
  WeReadOpenTarget,
  WeReadReaderBounds,
  WeReadSettings,
  WeReadSettingsInput,
  WeReadState,
  WeReadTestResult,
} from '#shared/sources/weread.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface WeReadChannels {
  'weread:get-settings': () => WeReadSettings
  'weread:get-state': () => WeReadState
  'weread:read-api-key': () => string
  'weread:save-settings': (input: WeReadSettingsInput) => WeReadState
  /** Tests the stored key when none is given. */
  'weread:test': (apiKey?: string) => WeReadTestResult
  'weread:sync': () => WeReadState
  /** Null when the book has no notes left and is gone. */
  'weread:sync-book': (bookId: string) => WeReadBookDetail | null
  'weread:get-book': (bookId: string) => WeReadBookDetail | null
  'weread:open': (target: WeReadOpenTarget) => void
  'weread:set-reader-bounds': (bounds: WeReadReaderBounds | null) => void
  'weread:turn-reader-page': (direction: 'left' | 'right') => void
  'weread:close-reader': () => void
  'weread:get-web-login': () => boolean
  'weread:clear-web-login': () => void
  'weread:get-reading-stats': () => WeReadReadingStatsState
  'weread:query-reading-stats': (query: WeReadReadingStatsQuery) => WeReadReadingStatsState
}

// Nearly all of them wait for the keychain, the network or the browser, so they take their leases step by step.
const request = { roles: mainOnly, validation: 'schema', databaseIndependent: true } as const
const plain = { ...request, validation: noArgs } as const

export const weReadIpcInvokeDescriptors = {
  'weread:get-settings': { ...plain, route: ['weRead', 'getSettings'] },
  'weread:get-state': { ...plain, route: ['weRead', 'getState'] },
  'weread:read-api-key': { ...plain, route: ['weRead', 'readApiKey'] },
  'weread:save-settings': { ...request, route: ['weRead', 'saveSettings'] },
  'weread:test': { ...request, route: ['weRead', 'test'] },
  'weread:sync': { ...plain, route: ['weRead', 'sync'] },
  'weread:sync-book': { ...request, route: ['weRead', 'syncBook'] },
  'weread:get-book': { ...request, route: ['weRead', 'getBook'] },
  'weread:open': { ...request, route: ['weRead', 'open'] },
  'weread:set-reader-bounds': { ...request, route: ['weRead', 'setReaderBounds'] },
  'weread:turn-reader-page': { ...request, route: ['weRead', 'turnReaderPage'] },
  'weread:close-reader': { ...plain, route: ['weRead', 'closeReader'] },
  'weread:get-web-login': { ...plain, route: ['weRead', 'getWebLogin'] },
  'weread:clear-web-login': { ...plain, route: ['weRead', 'clearWebLogin'] },
  'weread:get-reading-stats': { ...plain, route: ['weRead', 'getReadingStats'] },
  'weread:query-reading-stats': { ...request, route: ['weRead', 'queryReadingStats'] },
} as const satisfies Descriptors<WeReadChannels>
