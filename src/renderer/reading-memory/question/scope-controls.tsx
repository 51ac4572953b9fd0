import { useState } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#renderer/app/kit/select.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { Collection } from '#shared/library.ts'
import type { LibraryQuestionSelection } from './scope-selection.ts'
import { ReadingMemorySourcePicker } from './source-picker.tsx'

interface ScopeControlsProps {
  collections: Collection[]
  catalogRevision: number
  selection: LibraryQuestionSelection
  onChange: (selection: LibraryQuestionSelection) => void
}

const emptySelections = {
  library: { kind: 'library' },
  collection: { kind: 'collection', id: '' },
  sources: { kind: 'sources', sources: [] },
} satisfies Record<string, LibraryQuestionSelection>

export function ScopeControls({ collections, catalogRevision, selection, onChange }: ScopeControlsProps) {
  const { t } = useTexts()
  const [isPicking, setPicking] = useState(false)
  return (
    <div className="library-question-scope">
      <span className="memory-label" aria-hidden>
        {t('readingMemory.library.scope')}
      </span>
      <ScopeSelect
        label={t('readingMemory.library.scope')}
        value={selection.kind}
        options={[
          { id: 'library', name: t('readingMemory.library.scopeLibrary') },
          { id: 'collection', name: t('readingMemory.library.scopeCollection') },
          { id: 'sources', name: t('readingMemory.library.scopeSources') },
        ]}
        onChange={(kind) => onChange(emptySelections[kind])}
      />
      {selection.kind === 'collection' && (
        <ScopeSelect
          label={t('readingMemory.library.collection')}
          value={selection.id}
          options={[{ id: '', name: t('readingMemory.library.collection') }, ...collections]}
          onChange={(id) => onChange({ kind: 'collection', id })}
        />
      )}
      {selection.kind === 'sources' && (
        <>
          <Button variant="secondary" onClick={() => setPicking(true)}>
            {t('readingMemory.library.chooseSources')}
          </Button>
          <span className="memory-hint">
            {t('readingMemory.library.selectedSources', { count: selection.sources.length })}
          </span>
          {isPicking && (
            <ReadingMemorySourcePicker
              catalogRevision={catalogRevision}
              selectedSources={selection.sources}
              onConfirm={(sources) => onChange({ kind: 'sources', sources })}
              onClose={() => setPicking(false)}
            />
          )}
        </>
      )}
    </div>
  )
}

interface ScopeSelectProps<Id> {
  label: string
  value: Id
  options: { id: Id; name: string }[]
  onChange: (id: Id) => void
}

function ScopeSelect<Id extends string>({ label, value, options, onChange }: ScopeSelectProps<Id>) {
  return (
    <Select value={value} onValueChange={(id) => id !== value && onChange(id)}>
      <SelectTrigger aria-label={label}>
        <SelectValue>{options.find(({ id }) => id === value)?.name ?? label}</SelectValue>
      </SelectTrigger>
      <SelectContent>
        {options.map(({ id, name }) => (
          <SelectItem key={id} value={id}>
            {name}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
