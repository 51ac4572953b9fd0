import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { FloatingComposer } from '#renderer/common/floating-composer.tsx'
import type { ComposerRequest } from '#renderer/reader/contract.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { visibleCanvasArea } from '#renderer/reader/view/visible-area.ts'
import type { MessageSendShortcut } from '#shared/settings-types.ts'
import { composerPosition } from './composer-position.ts'
import './composer.css'

interface ComposerProps {
  messageSendShortcut: MessageSendShortcut
  onCancel: () => void
  /** The note as typed; empty for a bare highlight. */
  onSave: (note: string) => Promise<void>
}

const CLOSE_MS = 120

/** Gives every request a fresh card, and keeps the card on screen while it fades out. */
export function AnimatedComposer({
  composer,
  ...props
}: ComposerProps & { composer: ComposerRequest | null }) {
  const [card, setCard] = useState({ request: composer, key: 0 })
  if (composer && composer !== card.request) setCard({ request: composer, key: card.key + 1 })

  const closing = !composer && card.request !== null
  useEffect(() => {
    if (!closing) return undefined
    const timer = setTimeout(() => setCard(({ key }) => ({ request: null, key })), CLOSE_MS)
    return () => clearTimeout(timer)
  }, [closing])

  return card.request && <Composer key={card.key} {...props} closing={closing} request={card.request} />
}

function Composer({
  closing,
  messageSendShortcut,
  request,
  onCancel,
  onSave,
}: ComposerProps & { closing: boolean; request: ComposerRequest }) {
  const labels = useReaderLabels()
  const [note, setNote] = useState('')
  const cardRef = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const card = cardRef.current
    if (!card) return undefined
    const place = () => {
      const size = { width: card.offsetWidth, height: card.offsetHeight }
      const { left, top, placement } = composerPosition(request, size, visibleCanvasArea(card))
      Object.assign(card.style, { left: `${left}px`, top: `${top}px` })
      card.dataset.placement = placement
    }
    place()
    card.querySelector('textarea')?.focus({ preventScroll: true })
    const sizes = new ResizeObserver(place)
    sizes.observe(card)
    sizes.observe(card.closest('.reader-surface') ?? document.documentElement)
    return () => sizes.disconnect()
  }, [request])

  return (
    <div
      ref={cardRef}
      className={classNames('reader-composer reader-float', closing && 'is-closing')}
      role="group"
      aria-label={labels.recordThought}
      inert={closing}
      onMouseUp={(event) => event.stopPropagation()}
    >
      <header>{labels.recordThought}</header>
      <FloatingComposer
        messageSendShortcut={messageSendShortcut}
        submitLabel={note.trim() ? labels.submitThought : labels.submitHighlight}
        textarea={{
          'aria-label': labels.thoughtContent,
          placeholder: labels.thoughtPlaceholder,
          value: note,
          onChange: (event) => setNote(event.target.value),
        }}
        onCancel={onCancel}
        onSubmit={() => void onSave(note)}
      />
    </div>
  )
}
