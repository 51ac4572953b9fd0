import { Search } from 'lucide-react'
import type { Ref } from 'react'
import { Input } from '#renderer/app/kit/input.tsx'
import './settings-kit.css'

interface SettingsSearchProps {
  ref?: Ref<HTMLInputElement>
  label: string
  value: string
  onChange: (value: string) => void
}

export function SettingsSearch({ label, onChange, ...input }: SettingsSearchProps) {
  return (
    <div className="settings-search">
      <Search size={15} />
      <Input
        aria-label={label}
        placeholder={label}
        autoComplete="off"
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
        {...input}
      />
    </div>
  )
}
