import type { TextImportRow } from './text-files.ts'

export interface TextImportDialogState {
  mode: 'paste' | 'upload'
  pasteContent: string
  pasteAsMarkdown: boolean
  files: File[]
  /** Null until the input has been prepared. */
  rows: TextImportRow[] | null
  errors: string[]
  busy: boolean
  committed: boolean
}

export type TextImportEvent =
  | { type: 'modeSelected'; mode: TextImportDialogState['mode'] }
  | { type: 'pasteEdited'; content: string }
  | { type: 'markdownToggled'; checked: boolean }
  | { type: 'filesSelected'; files: File[]; errors: string[] }
  | { type: 'prepareStarted' | 'commitStarted' | 'committed' | 'confirmLeft' }
  | { type: 'prepared'; rows: TextImportRow[]; errors: string[] }
  | { type: 'prepareFailed' | 'commitFailed' | 'commitRejected'; message: string }
  | { type: 'rowEdited'; index: number; patch: Partial<Pick<TextImportRow, 'title' | 'author'>> }

export const initialTextImportDialogState: TextImportDialogState = {
  mode: 'paste',
  pasteContent: '',
  pasteAsMarkdown: false,
  files: [],
  rows: null,
  errors: [],
  busy: false,
  committed: false,
}

export function textImportDialogReducer(
  state: TextImportDialogState,
  event: TextImportEvent,
): TextImportDialogState {
  switch (event.type) {
    case 'modeSelected':
      return { ...state, mode: event.mode }
    case 'pasteEdited':
      return { ...state, pasteContent: event.content }
    case 'markdownToggled':
      return { ...state, pasteAsMarkdown: event.checked }
    case 'filesSelected':
      return { ...state, files: event.files, errors: event.errors }
    case 'prepareStarted':
      return { ...state, busy: true, errors: [] }
    case 'prepared':
      return { ...state, busy: false, rows: event.rows.length > 0 ? event.rows : null, errors: event.errors }
    case 'prepareFailed':
    case 'commitFailed':
    case 'commitRejected':
      return { ...state, busy: false, errors: [event.message] }
    case 'commitStarted':
      return { ...state, busy: true }
    case 'committed':
      return { ...state, busy: false, committed: true }
    case 'rowEdited':
      return {
        ...state,
        rows:
          state.rows?.map((row, index) => (index === event.index ? { ...row, ...event.patch } : row)) ?? null,
      }
    case 'confirmLeft':
      return { ...state, rows: null }
  }
}

export function isTextImportStepComplete({
  rows,
  mode,
  pasteContent,
  files,
}: TextImportDialogState): boolean {
  if (rows) return rows.every((row) => row.title.trim() !== '')
  return mode === 'paste' ? pasteContent.trim() !== '' : files.length > 0
}
