import { useId, useRef, useState } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from '#renderer/app/kit/dialog.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { sourceTitleOf, textLanguage } from '#renderer/common/item-display.ts'
import { Notice, Waiting } from '#renderer/common/reading-memory/notice.tsx'
import type { CitedClaim } from './cited-claims.ts'

/**
 * Lets the user choose one of a claim's citations. Opens the discussion of the cited annotation, with the claim as an
 * unsaved thought.
 */
export function ReadingLibraryThoughtDraft({ claim, onClose }: { claim: CitedClaim; onClose: () => void }) {
  const { t } = useTexts()
  const group = useId()
  const title = useRef<HTMLHeadingElement>(null)
  const [phase, setPhase] = useState<'idle' | 'opening' | 'failed'>('idle')
  const [selectedId, setSelectedId] = useState<string>()
  const selectedCitation = claim.citations.find(({ id }) => id === selectedId)

  async function open() {
    if (!selectedCitation) return
    setPhase('opening')
    try {
      await getDesktopApi().annotations.discussion.open({
        articleId: selectedCitation.source.ref.id,
        annotationId: selectedCitation.location.annotationId,
        thoughtDraft: claim.text,
      })
      onClose()
    } catch {
      setPhase('failed')
    }
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogOverlay />
        <DialogContent className="thought-draft memory-scope memory-stack" initialFocus={title}>
          <header>
            <DialogTitle ref={title} tabIndex={-1}>
              {t('readingMemory.library.thought.title')}
            </DialogTitle>
            <DialogDescription>{t('readingMemory.library.thought.description')}</DialogDescription>
          </header>
          <blockquote className="memory-quote" lang={textLanguage(claim.text)}>
            {claim.text}
          </blockquote>
          <fieldset disabled={phase === 'opening'}>
            <legend className="memory-label">{t('readingMemory.library.thought.citations')}</legend>
            {claim.citations.map(({ id, source, content }) => (
              <label key={id} className="memory-choice">
                <input
                  type="radio"
                  name={group}
                  checked={id === selectedId}
                  onChange={() => setSelectedId(id)}
                />
                <span>
                  <b lang={textLanguage(sourceTitleOf(source))}>{sourceTitleOf(source)}</b>
                  <small lang={textLanguage(content)}>{content}</small>
                </span>
              </label>
            ))}
          </fieldset>
          {phase === 'opening' && <Waiting>{t('readingMemory.library.thought.opening')}</Waiting>}
          {phase === 'failed' && (
            <Notice role="alert">{t('readingMemory.library.thought.openFailed')}</Notice>
          )}
          <footer className="memory-dialog-footer">
            <Button variant="secondary" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button disabled={!selectedCitation || phase === 'opening'} onClick={open}>
              {t('readingMemory.library.thought.openDraft')}
            </Button>
          </footer>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
