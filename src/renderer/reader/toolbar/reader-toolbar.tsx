import { ArrowLeft } from 'lucide-react'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import { MarkdownExportMenu } from '#renderer/common/markdown-export-menu.tsx'
import { textLanguage } from '#renderer/common/item-display.ts'
import type { NotesExport, ReaderArticle, ReaderToolbarInput } from '#renderer/reader/contract.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { clampRatio } from '#shared/clamp.ts'
import './toolbars.css'

interface ReaderToolbarProps {
  extracted: ReaderArticle['extracted']
  toolbar: ReaderToolbarInput
  onClose: () => void
}

/** The header: the way back, what is being read and how far. */
export function ReaderToolbar({ extracted, toolbar, onClose }: ReaderToolbarProps) {
  const labels = useReaderLabels()
  const { headerMeta = {}, notesExport } = toolbar
  const title = headerMeta.title || extracted.title
  const byline = headerMeta.byline || extracted.byline
  const dateLabel = headerMeta.dateLabel || extracted.excerpt
  return (
    <header className="reader-toolbar">
      <button type="button" className="reader-back" aria-label={labels.backToLibrary} onClick={onClose}>
        <ArrowLeft />
        <span>{labels.readerLibrary}</span>
      </button>
      <div className={classNames('reader-toolbar-article', headerMeta.hasCover && 'has-cover')}>
        {toolbar.articleLeadingVisual}
        <div className="reader-toolbar-article-text">
          <h1 dir="auto" lang={textLanguage(title)}>
            {title}
          </h1>
          {(byline || dateLabel) && (
            <p>
              {byline && <span>{byline}</span>}
              {dateLabel && <span>{dateLabel}</span>}
            </p>
          )}
        </div>
      </div>
      <div className="reader-toolbar-actions">
        {notesExport && <NotesExportMenu {...notesExport} />}
        {toolbar.articleAction}
      </div>
      <ReaderToolbarProgress label={labels.readingProgress} source={toolbar.readingProgress} />
    </header>
  )
}

function NotesExportMenu({ buildMarkdown, disabled, fileName }: NotesExport) {
  const build = useStableCallback(buildMarkdown)
  return useMemo(
    () => (
      <MarkdownExportMenu
        buildMarkdown={build}
        buttonClassName="reader-icon-button"
        disabled={disabled}
        fileName={fileName}
      />
    ),
    [build, disabled, fileName],
  )
}

/** Moved without a render: one on every scroll would draw all that waits for a later frame along with it. */
function ReaderToolbarProgress({
  label,
  source,
}: {
  label: string
  source: ReaderToolbarInput['readingProgress']
}) {
  const barRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    function show() {
      const progress = clampRatio(typeof source === 'number' ? source : source.getSnapshot())
      barRef.current?.setAttribute('aria-valuenow', String(Math.round(progress * 100)))
      barRef.current?.style.setProperty('--progress', String(progress))
    }
    show()
    return typeof source === 'number' ? undefined : source.subscribe(show)
  }, [source])
  return (
    <div
      ref={barRef}
      className="reader-toolbar-progress"
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
    />
  )
}
