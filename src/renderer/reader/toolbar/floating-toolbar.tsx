import { Search } from 'lucide-react'
import { useRef, type ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import type { ReaderSearchModel } from '#renderer/reader/contract.ts'
import { ReaderSearchBar } from '#renderer/reader/search/search-bar.tsx'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { isSearchShortcut } from '#renderer/reader/view/reader-keys.ts'
import { ReaderToolButton } from './reader-icon-button.tsx'
import './toolbars.css'

interface ReaderFloatingToolbarProps {
  controls?: ReactNode
  hasToc: boolean
  navigator: ReactNode
  search?: ReaderSearchModel
  tocOpen: boolean
  onToggleToc: () => void
}

/** The strip of tools above the text. The search takes its place while it is open. */
export function ReaderFloatingToolbar({
  controls,
  hasToc,
  navigator,
  search,
  tocOpen,
  onToggleToc,
}: ReaderFloatingToolbarProps) {
  const labels = useReaderLabels()
  const searchInputRef = useRef<HTMLInputElement>(null)

  useEventListener(window, 'keydown', (event) => {
    if (!search || !isSearchShortcut(event)) return
    event.preventDefault()
    search.onOpen()
    searchInputRef.current?.select()
  })

  return (
    <div
      className={classNames('reader-floating-toolbar', search?.open && 'is-searching')}
      role="group"
      aria-label={search?.open ? labels.searchToolbar : labels.readerControls}
    >
      {search?.open ? (
        <ReaderSearchBar inputRef={searchInputRef} search={search} />
      ) : (
        <>
          <div className="reader-floating-group">
            <ReaderToolButton
              className="reader-toc-toggle"
              label={labels.toggleToc}
              tooltip={labels.toc}
              pressed={tocOpen}
              disabled={!hasToc}
              onClick={onToggleToc}
              icon={ReaderTocToggleIcon}
            />
          </div>
          {navigator}
          {search && (
            <div className="reader-floating-group">
              <ReaderToolButton label={labels.searchBody} onClick={search.onOpen} icon={Search} />
            </div>
          )}
          {controls && <div className="reader-floating-group">{controls}</div>}
        </>
      )}
    </div>
  )
}

function ReaderTocToggleIcon() {
  return (
    <svg width={18} height={18} viewBox="0 0 18 18" aria-hidden>
      <rect className="is-frame" x={3.25} y={3.25} width={11.5} height={11.5} rx={2.75} />
      <rect className="is-rail" x={5.25} y={5.25} width={2.4} height={7.5} rx={1.2} />
    </svg>
  )
}
