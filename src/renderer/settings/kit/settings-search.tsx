import { Search } from 'lucide-react'
import type { Ref } from 'react'
import { Input } from '#renderer/app/kit/input.tsx'
import { useSearchText } from '#renderer/common/use-search-text.ts'
import './settings-kit.css'

interface SettingsSearchProps {
  ref?: Ref<HTMLInputElement>
  label: string
  value: string
  onChange: (value: string) => void
}

export function SettingsSearch({ ref, label, value, onChange }: SettingsSearchProps) {
  const { text, events } = useSearchText(value, onChange)
  return (
    <div className="settings-search">
      <Search size={15} />
      <Input
        aria-label={label}
        placeholder={label}
        autoComplete="off"
        spellCheck={false}
        ref={ref}
        value={text}
        {...events}
      />
    </div>
  )
}
