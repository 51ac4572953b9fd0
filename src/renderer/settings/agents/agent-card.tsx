import { BookText, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { AvatarImage } from '#renderer/app/kit/avatar.tsx'
import { Button } from '#renderer/app/kit/button.tsx'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { Dialog, DialogContent, DialogOverlay, DialogPortal } from '#renderer/app/kit/dialog.tsx'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import {
  elementDialogSourceRect,
  useSourceAwareDialogTransition,
  type DialogSourceRect,
} from '#renderer/app/state/session/dialog-origin.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsToggle } from '#renderer/settings/kit/settings-kit.tsx'
import type { AgentProfile } from './agent-profiles.ts'
import './agent-card.css'

const innerQuotes: Record<string, string> = { '“': '‘', '”': '’', '「': '『', '」': '』' }

export interface LineCue {
  id: string
  agentId: string
  state: 'enter' | 'rest'
  text: string
}

interface AgentCardProps {
  profile: AgentProfile
  enabled: boolean
  canToggle: boolean
  lineCue?: LineCue
  onOpenDetail: (source: DialogSourceRect) => void
  onToggle: () => void
}

export function AgentProfileListCard({
  profile,
  enabled,
  canToggle,
  lineCue,
  onOpenDetail,
  onToggle,
}: AgentCardProps) {
  const { t } = useTexts()
  const name = profile.displayName
  const isPresent = canToggle && enabled
  const switchText = enabled ? 'toggleRest' : 'toggleJoin'

  return (
    <li
      className={classNames('agent-card', isPresent && 'is-present')}
      style={{ '--agent-accent': profile.accent }}
    >
      <AgentPortrait profile={profile}>
        <span className="agent-role">{profile.roleTitle}</span>
        {lineCue && (
          <p key={lineCue.id} role="status" className={`agent-line is-${lineCue.state}`}>
            {lineCue.text}
          </p>
        )}
      </AgentPortrait>
      <AgentNameplate profile={profile} />
      <q>{profile.motto.replace(/[“”「」]/g, (mark) => innerQuotes[mark] ?? mark)}</q>
      <footer>
        <Button
          variant="ghost"
          aria-label={t('settings.agents.detail.open', { name })}
          onClick={(event) => onOpenDetail(elementDialogSourceRect(event.currentTarget))}
        >
          <BookText size={15} />
          {t('settings.agents.detail.introLabel')}
        </Button>
        <SettingsToggle
          label={t(`settings.agents.${canToggle ? switchText : 'toggleNeedsRoute'}`, { name })}
          checked={isPresent}
          disabled={!canToggle}
          onChange={onToggle}
        />
      </footer>
    </li>
  )
}

export function AgentProfileDetailDialog(props: {
  profile: AgentProfile
  sourceRect: DialogSourceRect
  onClose: () => void
}) {
  const { profile, sourceRect, onClose } = props
  const { t } = useTexts()
  const origin = useSourceAwareDialogTransition(sourceRect)
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogOverlay />
        <DialogContent
          className="agent-detail is-from-source"
          style={{ ...origin, '--agent-accent': profile.accent }}
          aria-label={profile.displayName}
        >
          <IconButton aria-label={t('settings.agents.detail.close')} onClick={onClose}>
            <X size={17} />
          </IconButton>
          <AgentPortrait profile={profile} />
          <AgentNameplate profile={profile} />
          {profile.intro && <p>{profile.intro}</p>}
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

function AgentPortrait({ profile, children }: { profile: AgentProfile; children?: ReactNode }) {
  const { t } = useTexts()
  const { cover, avatar, displayName: name } = profile
  return (
    <div className="agent-portrait">
      {cover ? (
        <img src={cover} alt={t('settings.agents.coverAlt', { name })} draggable={false} />
      ) : (
        <AvatarImage value={avatar} fallback={Array.from(name)[0] ?? 'AI'} />
      )}
      {children}
    </div>
  )
}

function AgentNameplate({ profile }: { profile: AgentProfile }) {
  return (
    <div className="agent-nameplate">
      <h3>{profile.displayName}</h3>
      {profile.pronunciation && <span lang="zh-Latn">{profile.pronunciation}</span>}
    </div>
  )
}
