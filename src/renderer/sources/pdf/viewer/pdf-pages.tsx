import { memo, useEffect, useEffectEvent, useRef, type ReactNode, type Ref } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { PdfFile, Size } from '#renderer/sources/pdf/engine/pdf-file.ts'
import { pageImageSize, type PageColumn } from './page-column.ts'
import { pageLeft, type PagePlacement } from './page-metrics.ts'

interface PageImageProps {
  file: PdfFile
  paper: string | undefined
  /** The page that is being read, which is drawn first. */
  currentPageIndex: number
  /** A page has its picture, or never will. */
  onPageSettled: (pageIndex: number) => void
}

interface PdfPagesProps extends PageImageProps {
  ref: Ref<HTMLDivElement>
  label: string
  column: PageColumn | null
  placement: PagePlacement
  /** Only these pages exist as elements. */
  firstPageIndex: number
  lastPageIndex: number
  renderPageOverlay: (pageIndex: number, pageWidth: number) => ReactNode
}

export const PdfPages = memo(function PdfPages(props: PdfPagesProps) {
  const { ref, label, column, placement, firstPageIndex, lastPageIndex, renderPageOverlay, ...imageProps } =
    props
  return (
    <div className="pdfium-spike-canvas">
      <div ref={ref} className="pdfium-spike-viewport" role="document" aria-label={label} tabIndex={0}>
        {column && (
          <div className="pdfium-spike-column" style={{ width: column.width, height: column.height }}>
            {column.slots.slice(firstPageIndex, lastPageIndex + 1).map(({ pageIndex, ...box }) => (
              <div
                key={pageIndex}
                className="pdfium-spike-page-shell"
                data-pdfium-page-index={pageIndex}
                style={{ ...box, left: pageLeft(column, box, placement) }}
              >
                <PdfiumPageCanvas
                  {...imageProps}
                  pageIndex={pageIndex}
                  {...pageImageSize(box, column.pixelRatio)}
                />
                {renderPageOverlay(pageIndex, box.width)}
              </div>
            ))}
          </div>
        )}
      </div>
    </div>
  )
})

/** Keeps its last picture, stretched, until the one for a new size has come. */
function PdfiumPageCanvas(props: PageImageProps & Size & { pageIndex: number }) {
  const { file, pageIndex, paper, width, height } = props
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // Of two pages that are equally near, the one that is read next.
  const distance = useStableCallback(() => Math.abs(pageIndex - props.currentPageIndex - 0.25))
  const settle = useEffectEvent(() => props.onPageSettled(pageIndex))

  useEffect(() => {
    const request = new AbortController()
    const { signal } = request

    function show(image: ImageBitmap) {
      const canvas = canvasRef.current
      if (signal.aborted || !canvas) return image.close()
      canvas.width = image.width
      canvas.height = image.height
      canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(image)
      canvas.toggleAttribute('data-drawn', true)
      settle()
    }

    file
      .pageImage({ pageIndex, pixels: { width, height }, paper, signal, distance })
      .then(show, (error: unknown) => {
        if (signal.aborted) return
        console.warn('[pdf] a page could not be drawn', pageIndex, error)
        settle()
      })
    return () => request.abort()
  }, [distance, file, height, pageIndex, paper, width])

  // Left to the garbage collector, the pictures of a quickly scrolled book pile up.
  useEffect(() => {
    const canvas = canvasRef.current
    return () => {
      if (!canvas) return
      // Or a blank picture of the full size would take its place.
      canvas.width = canvas.height = 1
      canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(null)
    }
  }, [])

  return <canvas ref={canvasRef} className="pdfium-spike-page" />
}
