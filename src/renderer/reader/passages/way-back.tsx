import { CornerUpLeft, X } from 'lucide-react'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { useReader } from '#renderer/reader/reader-context.ts'
import './way-back.css'

/** Stays after a followed citation until it is used or sent away. */
export function WayBack({ go, onDone }: { go: () => void; onDone: () => void }) {
  const { t } = useTexts()
  const { surface } = useReader()
  function leave() {
    onDone()
    surface.canvas.current?.focus({ preventScroll: true })
  }
  return (
    <div className="reader-way-back">
      <button
        type="button"
        onClick={() => {
          go()
          leave()
        }}
      >
        <CornerUpLeft size={15} />
        {t('readerUi.backToPlace')}
      </button>
      <IconButton aria-label={t('readerUi.stayHere')} onClick={leave}>
        <X size={14} />
      </IconButton>
    </div>
  )
}
