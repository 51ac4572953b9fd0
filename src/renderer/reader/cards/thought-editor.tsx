import { FloatingComposer } from '#renderer/common/floating-composer.tsx'
import type { ThoughtEdit } from '#renderer/reader/reader-state.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'

interface ThoughtEditorProps {
  content: string
  edit: ThoughtEdit
  takesFocus: boolean
  onChange: (edit: ThoughtEdit) => void
  onClose: () => void
  /** False when the save failed, which the reader has been told. */
  onSave: (content: string) => Promise<boolean>
}

export function ThoughtEditor({ content, edit, takesFocus, onChange, onClose, onSave }: ThoughtEditorProps) {
  const labels = useReaderLabels()
  const { draft, saving } = edit
  const trimmed = draft.trim()

  async function save() {
    onChange({ draft, saving: true })
    if (await onSave(trimmed)) onClose()
    else onChange({ draft, saving: false })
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
      onSubmit={() => void save()}
    />
  )
}

function focusAtEnd(field: HTMLTextAreaElement | null) {
  if (!field) return
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
  field.scrollTop = field.scrollHeight
}
