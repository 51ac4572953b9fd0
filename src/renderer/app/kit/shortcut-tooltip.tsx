import type { MessageSendShortcut } from '#shared/settings-types.ts'
import { Kbd } from './kbd.tsx'
import { messageSendShortcutKeys } from './shortcuts.ts'
import './tooltip.css'

export function ShortcutTooltipContent({ label, keys }: { label: string; keys: readonly string[] }) {
  return (
    <span className="ui-shortcut-tooltip">
      <span>{label}</span>
      {keys.map((key) => (
        <Kbd key={key} className={key.length === 1 ? 'is-symbol' : undefined}>
          {key}
        </Kbd>
      ))}
    </span>
  )
}

type SubmitShortcutProps = { label?: string; shortcut?: MessageSendShortcut; shortcutModifier?: string }

export function SubmitShortcutTooltipContent({
  label = '快捷键',
  shortcut,
  shortcutModifier,
}: SubmitShortcutProps) {
  return <ShortcutTooltipContent label={label} keys={messageSendShortcutKeys(shortcut, shortcutModifier)} />
}
