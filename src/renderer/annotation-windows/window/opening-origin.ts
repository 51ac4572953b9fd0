import { sourceAwareDialogStyle } from '#renderer/app/state/session/dialog-origin.ts'
import { animationSourceFields } from '#shared/annotation-windows.ts'

/**
 * Returns CSS variables that let the window's content grow like a dialog: out of the element that was pressed, or else
 * out of its own centre.
 */
export function openingOrigin(
  params: URLSearchParams,
  viewport?: { innerWidth: number; innerHeight: number },
) {
  const [x = NaN, y = NaN, width = NaN, height = NaN] = Object.values(animationSourceFields).map((field) =>
    Number(params.get(field) ?? NaN),
  )
  const dialog = sourceAwareDialogStyle({ x, y, width, height }, viewport)
  return {
    '--annotation-window-origin-x': dialog['--dialog-source-origin-x'],
    '--annotation-window-origin-y': dialog['--dialog-source-origin-y'],
    '--annotation-window-shift-x': dialog['--dialog-source-shift-x'],
    '--annotation-window-shift-y': dialog['--dialog-source-shift-y'],
  }
}
