import type { PageSpot } from '#renderer/sources/pdf/selection/page-pointer.ts'

/** The paragraph whose translation lies at a place of its page: it may be longer than the words beneath. */
export function translatedBlockAt(pageIndex: number, { x, y }: PageSpot): string | undefined {
  const overlay = document.querySelector(`[data-pdfium-translation-page="${pageIndex}"]`)
  if (!overlay) return undefined
  const [left, top] = [x * overlay.clientWidth, y * overlay.clientHeight]
  return [...overlay.querySelectorAll<HTMLElement>('.is-ready')].findLast(
    ({ offsetLeft, offsetTop, offsetWidth, offsetHeight }) =>
      left >= offsetLeft &&
      left <= offsetLeft + offsetWidth &&
      top >= offsetTop &&
      top <= offsetTop + offsetHeight,
  )?.dataset['pdfiumTranslationBlock']
}
