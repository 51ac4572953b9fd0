import type { KeyboardEvent } from 'react'
import {
  useDistillation,
  useDistillationController,
} from '#renderer/annotation-windows/distillation/controller/context.ts'
import { isBlank, isPublished } from '#renderer/annotation-windows/distillation/controller/state.ts'
import { isMessageSendShortcutEvent } from '#renderer/app/kit/shortcuts.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { DraftChangePreviewLayer } from './change-preview.tsx'
import { DraftActions } from './draft-actions.tsx'
import { DraftDocument, DraftField } from './draft-text.tsx'
import { OrganizeDiscussionCard } from './organize-card.tsx'
import './draft.css'

export function DraftSection() {
  const { t } = useTexts()
  const { publication } = useDistillationController()
  const status = useDistillation((state) => (isPublished(state) ? 'published' : 'draft'))
  const preview = useDistillation((state) => state.preview)
  const organize = useDistillation((state) => state.organize)
  const editing = useDistillation(({ draft, draftEditing }) => draftEditing || isBlank(draft))

  function publishOnShortcut(event: KeyboardEvent) {
    if (!isMessageSendShortcutEvent(event, 'mod-enter')) return
    event.preventDefault()
    void publication.publish()
  }

  const text = editing ? <DraftField /> : <DraftDocument />
  return (
    <section
      className="annotation-sedimentation-document"
      aria-label={t('sedimentation.document')}
      onKeyDown={publishOnShortcut}
    >
      <header>
        <h2>{t('sedimentation.draftTitle')}</h2>
        <span className={`annotation-sedimentation-status is-${status}`}>
          {t(`sedimentation.status.${status}`)}
        </span>
        <DraftActions />
      </header>
      <div className="annotation-sedimentation-draft-editor">
        {preview ? <DraftChangePreviewLayer preview={preview} /> : text}
      </div>
      {organize && <OrganizeDiscussionCard organize={organize} />}
    </section>
  )
}
