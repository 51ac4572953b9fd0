import type { Ref, SyntheticEvent } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { Textarea } from '#renderer/app/kit/input.tsx'
import { isMessageSendShortcutEvent } from '#renderer/app/kit/shortcuts.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { Actions } from '#renderer/common/reading-memory/notice.tsx'
import { readingQuestionLimit } from '#shared/reading-memory-requests.ts'

interface QuestionFormProps {
  askButton: Ref<HTMLButtonElement>
  hasSources: boolean
  isBusy: boolean
  question: string
  onChange: (question: string) => void
  onAsk: (question: string) => void
  onCancel: () => void
}

export function QuestionForm({
  askButton,
  hasSources,
  isBusy,
  question,
  onChange,
  onAsk,
  onCancel,
}: QuestionFormProps) {
  const { t } = useTexts()
  const sendKey = useDesktopStore(({ store }) => store?.settings.messageSendShortcut)
  const canAsk = hasSources && !isBusy && question.trim() !== ''

  function submit(event: SyntheticEvent) {
    event.preventDefault()
    if (canAsk) onAsk(question)
  }

  return (
    <form className="library-question-form" onSubmit={submit}>
      <Textarea
        className="memory-writing"
        aria-label={t('readingMemory.library.question')}
        placeholder={t('readingMemory.library.placeholder')}
        maxLength={readingQuestionLimit}
        disabled={isBusy}
        value={question}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => isMessageSendShortcutEvent(event.nativeEvent, sendKey) && submit(event)}
      />
      <Actions>
        {isBusy && (
          <Button variant="secondary" onClick={onCancel}>
            {t('common.cancel')}
          </Button>
        )}
        <Button ref={askButton} type="submit" disabled={!canAsk}>
          {t('readingMemory.library.ask')}
        </Button>
      </Actions>
    </form>
  )
}
