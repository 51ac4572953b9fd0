import { ChevronDown, Eraser, Minus, Plus } from 'lucide-react'
import { useState } from 'react'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#renderer/app/kit/dropdown-menu.tsx'
import { ShortcutTooltipContent } from '#renderer/app/kit/shortcut-tooltip.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsConfirmDialog } from '#renderer/common/confirm-dialog.tsx'
import { ReaderIconButton } from '#renderer/reader/toolbar/reader-icon-button.tsx'
import { sessionDisplayTitle } from './chat-state.ts'
import type { ReaderChatSessionView } from './use-reader-chat-session.ts'

export function ReaderChatHeader({
  chat,
  onCollapse,
}: {
  chat: ReaderChatSessionView
  onCollapse: () => void
}) {
  const { t } = useTexts()
  const [confirming, setConfirming] = useState(false)
  const { session, sessions, sending } = chat
  const untitled = t('readerUi.readerChatUntitledSession')
  const hasMessages = chat.saved.length > 0

  return (
    <header className="reader-chat-header">
      {session && sessions.length > 1 ? (
        <DropdownMenu modal={false}>
          <DropdownMenuTrigger
            className="reader-chat-title"
            aria-label={t('readerUi.readerChatSwitchSession')}
            disabled={sending}
          >
            <span>{sessionDisplayTitle(session, untitled)}</span>
            <ChevronDown size={15} />
          </DropdownMenuTrigger>
          <DropdownMenuContent className="reader-chat-sessions" align="start">
            <DropdownMenuRadioGroup value={session.id} onValueChange={(id) => chat.selectSession(id)}>
              {sessions.toReversed().map((one) => (
                <DropdownMenuRadioItem key={one.id} value={one.id}>
                  <span>{sessionDisplayTitle(one, untitled)}</span>
                </DropdownMenuRadioItem>
              ))}
            </DropdownMenuRadioGroup>
          </DropdownMenuContent>
        </DropdownMenu>
      ) : (
        <h2 className="reader-chat-title">{t('readerUi.readerChat')}</h2>
      )}
      <ReaderIconButton
        label={t('readerUi.readerChatNewSession')}
        disabled={sending || !hasMessages}
        onClick={chat.createSession}
      >
        <Plus size={17} />
      </ReaderIconButton>
      {hasMessages && (
        <ReaderIconButton
          label={t('readerUi.readerChatClearSession')}
          disabled={sending}
          onClick={() => setConfirming(true)}
        >
          <Eraser size={16} />
        </ReaderIconButton>
      )}
      <ReaderIconButton
        label={t('readerUi.collapseReaderChat')}
        tooltip={<ShortcutTooltipContent label={t('readerUi.collapseReaderChat')} keys={['Q']} />}
        onClick={onCollapse}
      >
        <Minus size={17} />
      </ReaderIconButton>
      <SettingsConfirmDialog
        open={confirming}
        title={t('readerUi.readerChatClearConfirmTitle')}
        description={t('readerUi.readerChatClearConfirmDescription')}
        cancelLabel={t('common.cancel')}
        confirmLabel={t('readerUi.readerChatClearConfirmAction')}
        onCancel={() => setConfirming(false)}
        onConfirm={() => {
          setConfirming(false)
          chat.clearSession()
        }}
      />
    </header>
  )
}
