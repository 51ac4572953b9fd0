import { Layers, PencilLine } from 'lucide-react'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { formatLibraryShortDate } from '#renderer/common/library-item.ts'
import { libraryTypeLabel } from '#renderer/library/library-items.ts'
import type { LibraryContentSourceId } from '#shared/settings-types.ts'

export function ItemFacts({ date, type }: { date: string; type: LibraryContentSourceId }) {
  return (
    <>
      <time dateTime={date}>{formatLibraryShortDate(date)}</time>
      <span className="library-shelf-item-type">{libraryTypeLabel(type)}</span>
    </>
  )
}

export function ItemCounts({ annotations, distillations }: { annotations: number; distillations: number }) {
  const { t } = useTexts()
  const label = t('library.stats.label', {
    annotations: t('readingStats.counted.annotations', { count: annotations }),
    distillations: t('library.stats.distillations', { count: distillations }),
  })
  return (
    <span className="library-shelf-item-counts" role="img" aria-label={label} title={label}>
      <PencilLine size={13} />
      {annotations}
      <Layers size={13} />
      {distillations}
    </span>
  )
}
