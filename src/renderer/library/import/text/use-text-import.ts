import { useLayoutEffect, useReducer } from 'react'
import {
  MAX_TEXT_IMPORT_BATCH_BYTES,
  MAX_TEXT_IMPORT_BATCH_CHARS,
  MAX_TEXT_IMPORT_BATCH_FILES,
  withinImportBudget,
} from '#ipc/article-import-boundary.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { ImportSessionProps } from '#renderer/library/import/import-dialog.tsx'
import type { TextImportCommitInput, TextImportPreparedItem } from '#shared/sources/import-types.ts'
import {
  acceptTextImportFiles,
  prepareTextFiles,
  textImportCommitItem,
  textImportRows,
  type TextImportRow,
} from './text-files.ts'
import {
  initialTextImportDialogState,
  textImportDialogReducer,
  type TextImportDialogState,
  type TextImportEvent,
} from './text-state.ts'

export interface TextImportDialogProps extends ImportSessionProps {
  onCommit: (input: TextImportCommitInput) => Promise<unknown>
}

const batchTooLarge = () =>
  t('library.import.text.batchTooLarge', {
    count: MAX_TEXT_IMPORT_BATCH_FILES,
    megabytes: MAX_TEXT_IMPORT_BATCH_BYTES / 2 ** 20,
  })

async function prepareInput({ mode, files, pasteContent, pasteAsMarkdown }: TextImportDialogState) {
  if (mode === 'upload') return prepareTextFiles(files)
  const format = pasteAsMarkdown ? 'markdown' : 'plain'
  return (await getDesktopApi().article.text.prepareImport({ kind: 'paste', content: pasteContent, format }))
    .items
}

function preparedEvent(items: TextImportPreparedItem[]): TextImportEvent {
  const errors = items
    .filter((item) => !item.ok)
    .map(({ reason, fileName }) => t(`library.import.text.reason.${reason}`, { fileName }).trim())
  return { type: 'prepared', rows: textImportRows(items), errors }
}

export function useTextImport({ onCommit, onClose }: TextImportDialogProps) {
  const [state, dispatch] = useReducer(textImportDialogReducer, initialTextImportDialogState)

  // Not straight after the commit: the session has to hear first that the dialog is no longer busy.
  useLayoutEffect(() => {
    if (state.committed) onClose()
  }, [state.committed, onClose])

  const fail = (type: 'prepareFailed' | 'commitFailed') => (error: unknown) => {
    console.warn('Could not import the text', error)
    dispatch({ type, message: t(`library.import.text.${type}`) })
  }

  function selectFiles(selection: File[]) {
    const files = acceptTextImportFiles(selection)
    dispatch({
      type: 'filesSelected',
      files,
      errors: files.length < selection.length ? [batchTooLarge()] : [],
    })
  }

  function prepare() {
    dispatch({ type: 'prepareStarted' })
    prepareInput(state).then((items) => dispatch(preparedEvent(items)), fail('prepareFailed'))
  }

  function commit(rows: TextImportRow[]) {
    const lengths = rows.map((row) => row.body.length)
    if (!withinImportBudget(lengths, MAX_TEXT_IMPORT_BATCH_CHARS)) {
      dispatch({ type: 'commitRejected', message: batchTooLarge() })
      return
    }
    dispatch({ type: 'commitStarted' })
    onCommit({ items: rows.map(textImportCommitItem) }).then(
      () => dispatch({ type: 'committed' }),
      fail('commitFailed'),
    )
  }

  return { state, dispatch, selectFiles, submit: () => (state.rows ? commit(state.rows) : prepare()) }
}
