import type { QuietWindow } from './quiet-window.ts'

/**
 * Chooses files in a file input, as the import dialog does. Functions that run in the window find the input in the
 * global variable `fileInput`.
 */
export async function chooseFiles(window: QuietWindow, paths: readonly string[]): Promise<void> {
  const { result: input } = await window.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `fileInput = Object.assign(document.createElement('input'), { type: 'file', multiple: true })`,
  })
  await window.send('DOM.setFileInputFiles', { objectId: input.objectId, files: paths })
}
