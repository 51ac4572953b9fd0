import { ArrowLeft } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { MarkdownExportMenu } from '#renderer/common/markdown-export-menu.tsx'
import { textLanguage } from '#renderer/common/item-display.ts'
import { clampRatio } from '#renderer/common/reading-progress.ts'
import type { ReaderArticle, ReaderToolbarInput } from '#renderer/reader/contract.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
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
        {notesExport && <MarkdownExportMenu {...notesExport} buttonClassName="reader-icon-button" />}
        {toolbar.articleAction}
      </div>
      <ReaderToolbarProgress label={labels.readingProgress} source={toolbar.readingProgress} />
    </header>
  )
}

const neverChanges = () => () => {}

function ReaderToolbarProgress({
  label,
  source,
}: {
  label: string
  source: ReaderToolbarInput['readingProgress']
}) {
  const { subscribe, getSnapshot } =
    typeof source === 'number' ? { subscribe: neverChanges, getSnapshot: () => source } : source
  const progress = useSyncExternalStore(subscribe, () => clampRatio(getSnapshot()))
  return (
    <div
      className="reader-toolbar-progress"
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(progress * 100)}
    >
      <i style={{ transform: `scaleX(${progress})` }} />
    </div>
  )
}
