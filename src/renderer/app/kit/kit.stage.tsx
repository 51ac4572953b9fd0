import { PackagePlus, Palette, Pencil, Pin, Settings, Trash2 } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { resolveAgentPersonaAssets } from '#renderer/app/assets/agent-persona-assets.ts'
import type { ThemePreference } from '#shared/settings-types.ts'
import { AgentAvatarStack } from './agent-avatar-stack.tsx'
import { AvatarBadge } from './avatar.tsx'
import { Button } from './button.tsx'
import { CopyIconButton } from './copy-icon-button.tsx'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './dropdown-menu.tsx'
import { Field } from './field.tsx'
import { IconButton } from './icon-button.tsx'
import { Input } from './input.tsx'
import { Kbd } from './kbd.tsx'
import { OpenArticleButton } from './open-article-button.tsx'
import { PanelHeader } from './panel-header.tsx'
import { Popover, PopoverTrigger, ReaderPopoverContent } from './popover.tsx'
import { SegmentedControl } from './segmented-control.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from './select.tsx'
import { ShimmeringText } from './shimmering-text.tsx'
import { SubmitShortcutTooltipContent } from './shortcut-tooltip.tsx'
import type { Stage } from './stage.ts'
import { ThemeSelector } from './theme-selector.tsx'
import { ReaderTooltipProvider, Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx'
import { WordReveal } from './word-reveal.tsx'

const specimens = [
  ['en', '“Library”', 'Can’t find 12 highlights · Web'],
  ['zh-CN', '“阅读库”', '12 条划线 · 网页'],
  ['ja', '直す本棚', 'ハイライト 12 件 · ウェブ'],
]

const agents = ['reading-partner', 'root-reviewer', 'question-mentor'].map((id) => ({
  id,
  nickname: id,
  avatar: resolveAgentPersonaAssets('en', id)?.avatar ?? '',
  annotationColor: '#6fa48f',
}))

const Row = ({ children }: { children: ReactNode }) => (
  <div style={{ display: 'flex', alignItems: 'center', gap: 10 }}>{children}</div>
)

function Controls() {
  const [theme, setTheme] = useState<ThemePreference>('light')
  const [layout, setLayout] = useState('Split')
  return (
    <>
      <Row>
        <Button>Publish</Button>
        <Button variant="secondary">Preview</Button>
        <Button variant="ghost">Cancel</Button>
        <Button disabled>Reply</Button>
        <Button variant="destructive">Delete item</Button>
      </Row>
      <Field id="title" label="Title" description="Shown on the shelf.">
        <Row>
          <Input placeholder="Search" />
          <Input id="title" defaultValue="tidal clocks" autoFocus />
          <Select defaultValue="Chinese">
            <SelectTrigger>
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {['Chinese', 'English', 'Japanese'].map((name) => (
                <SelectItem key={name} value={name}>
                  {name}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </Row>
      </Field>
      <Row>
        <SegmentedControl
          aria-label="Layout"
          value={layout}
          options={['Split', 'Left'].map((value) => ({ value, label: value }))}
          onValueChange={setLayout}
        />
        <ThemeSelector themePreference={theme} onSelectThemePreference={setTheme} />
        <Kbd>Ctrl</Kbd>
        <CopyIconButton label="Copy" value="tidal clocks" />
        <OpenArticleButton article={{ url: 'https://example.com' }} />
      </Row>
      <Row>
        <AgentAvatarStack
          ariaLabel="Assistants"
          agents={agents}
          activeAgentIds={['root-reviewer']}
          onAgentClick={() => {}}
        />
        <AvatarBadge />
        <ShimmeringText text="Looking through your notes" />
        <span>
          <WordReveal text="One word after another." />
        </span>
      </Row>
    </>
  )
}

function Popups() {
  return (
    <div style={{ display: 'flex', justifyContent: 'space-between', paddingRight: 64 }}>
      <DropdownMenu defaultOpen modal={false}>
        <DropdownMenuTrigger render={<IconButton aria-label="Actions" />}>
          <Settings />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          <DropdownMenuItem>
            <Pin />
            Pin
          </DropdownMenuItem>
          <DropdownMenuItem>
            <PackagePlus />
            Add to collection
          </DropdownMenuItem>
          <DropdownMenuItem disabled>
            <Pencil />
            Edit info
          </DropdownMenuItem>
          <DropdownMenuItem variant="danger">
            <Trash2 />
            Delete
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Tooltip open>
        <TooltipTrigger render={<Button variant="secondary" size="sm" />}>Post</TooltipTrigger>
        <TooltipContent side="bottom">
          <SubmitShortcutTooltipContent label="Post" shortcut="mod-enter" />
        </TooltipContent>
      </Tooltip>
      <Popover open>
        <PopoverTrigger render={<IconButton aria-label="Appearance" />}>
          <Palette />
        </PopoverTrigger>
        <ReaderPopoverContent initialFocus={false}>Paper and ink</ReaderPopoverContent>
      </Popover>
    </div>
  )
}

export default {
  render: () => (
    <ReaderTooltipProvider>
      <div
        style={{
          display: 'grid',
          alignContent: 'start',
          gap: 20,
          maxWidth: 590,
          height: '100%',
          padding: 32,
          background: 'var(--app-panel)',
        }}
      >
        <PanelHeader icon={<Palette />} title="Quiet rooms" description="Type, buttons, fields and popups" />
        <Row>
          {specimens.map(([lang, title, line]) => (
            <p key={lang} lang={lang} style={{ flex: 'auto', font: '13px var(--font-ui)' }}>
              <b style={{ display: 'block', font: '600 26px/36px var(--font-reader-serif)' }}>{title}</b>
              {line}
            </p>
          ))}
        </Row>
        <Controls />
        <Popups />
      </div>
    </ReaderTooltipProvider>
  ),
} satisfies Stage
