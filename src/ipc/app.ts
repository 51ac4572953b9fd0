import { annotationAndMain, mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface CaptureRegion {
  x: number
  y: number
  width: number
  height: number
}

/** Device pixels, rows from the top, four bytes each: blue, green, red, alpha. */
export interface CapturedPixels {
  width: number
  height: number
  pixels: ArrayBuffer
}

export type SavedFile = { canceled: true } | { canceled: false; filePath: string }

/** An address is null in a build that has none. */
export interface DesktopAppInfo {
  desktopVersion: string
  packaged: boolean
  site: string | null
  repository: string | null
  issues: string | null
  hasTelemetry: boolean
}

export interface AppChannels {
  'app:info': () => DesktopAppInfo
  'app:capture-region': (region: CaptureRegion) => CapturedPixels | null
  'app:pdfium-wasm-url': () => string
  'app:save-markdown-file': (file: { defaultFileName: string; content: string }) => SavedFile
  'performance:timing': (timing: { event: string; data?: Record<string, unknown> }) => void
  'url:open': (url: string) => void
}

export const appIpcInvokeDescriptors = {
  'app:info': {
    route: ['app', 'getInfo'],
    roles: annotationAndMain,
    validation: noArgs,
    appLockBypass: true,
    databaseIndependent: true,
  },
  'app:capture-region': {
    route: ['app', 'captureRegion'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'app:pdfium-wasm-url': {
    route: ['app', 'readPdfiumWasmUrl'],
    roles: mainOnly,
    validation: noArgs,
    databaseIndependent: true,
  },
  'app:save-markdown-file': {
    route: ['app', 'saveMarkdownFile'],
    roles: annotationAndMain,
    validation: 'schema',
    databaseIndependent: true,
  },
  'performance:timing': {
    route: ['diagnostics', 'recordPerformanceTiming'],
    roles: annotationAndMain,
    validation: 'schema',
    appLockBypass: true,
    databaseIndependent: true,
  },
  'url:open': {
    route: ['app', 'openUrl'],
    roles: annotationAndMain,
    validation: 'schema',
    servesLoadError: true,
    databaseIndependent: true,
  },
} as const satisfies Descriptors<AppChannels>
