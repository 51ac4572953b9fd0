import type { FileImportBatch } from './file-batch.ts'
import {
  emptyImportShelf,
  finishImportShelfTrip,
  queueImportShelfTrip,
  type ImportShelfState,
} from './shelf-state.ts'

export interface FileImportDialogState {
  /** Null until files are chosen. */
  batch: FileImportBatch | null
  shelf: ImportShelfState
}

export type FileImportEvent =
  | { type: 'batchChanged'; batch: FileImportBatch }
  | { type: 'shelfTripFinished'; tripId: number }
  | { type: 'reset' }

export const initialFileImportDialogState: FileImportDialogState = { batch: null, shelf: emptyImportShelf }

export function fileImportDialogReducer(
  state: FileImportDialogState,
  event: FileImportEvent,
): FileImportDialogState {
  switch (event.type) {
    case 'batchChanged':
      return { batch: event.batch, shelf: queueImportShelfTrip(state.shelf, event.batch.items) }
    case 'shelfTripFinished':
      return state.batch
        ? { ...state, shelf: finishImportShelfTrip(state.shelf, event.tripId, state.batch.items) }
        : state
    case 'reset':
      return initialFileImportDialogState
  }
}
