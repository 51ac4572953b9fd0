import { FloatingComposer } from '#renderer/common/floating-composer.tsx'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import type { ThoughtEdit } from './thought-edits.ts'

interface ThoughtEditorProps {
  content: string
  edit: ThoughtEdit
  takesFocus: boolean
  onChange: (edit: ThoughtEdit) => void
  onClose: () => void
  /** Rejects when the save fails, having told the reader so. */
  onSave: (content: string) => Promise<void>
}

export function ThoughtEditor({ content, edit, takesFocus, onChange, onClose, onSave }: ThoughtEditorProps) {
  const labels = useReaderLabels()
  const { draft, saving } = edit
  const trimmed = draft.trim()

  function save() {
    onChange({ draft, saving: true })
    onSave(trimmed).then(onClose, () => onChange({ draft, saving: false }))
  }

  return (
    <FloatingComposer
      busy={saving}
      messageSendShortcut="mod-enter"
      submitDisabled={!trimmed || trimmed === content}
      submitLabel={labels.save}
      textarea={{
        ref: takesFocus ? focusAtEnd : undefined,
        'aria-label': labels.thoughtContent,
        value: draft,
        onChange: (event) => onChange({ draft: event.target.value, saving }),
      }}
      onCancel={onClose}
      onSubmit={save}
    />
  )
}

function focusAtEnd(field: HTMLTextAreaElement | null) {
  if (!field) return
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
  field.scrollTop = field.scrollHeight
}
