import { LoaderCircle } from 'lucide-react'
import { formatMegabytes } from '#renderer/app/texts/bytes.ts'
import type { Translate } from '#renderer/app/texts/i18n.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { useReadingMemoryStatus } from '#renderer/common/reading-memory-status.ts'
import { readingMemoryActiveProgress, type ReadingMemoryActiveProgress } from './active-progress.ts'
import './memory-kit.css'

export function ReadingMemoryProgressBanner() {
  const { t, language } = useTexts()
  const progress = readingMemoryActiveProgress(useReadingMemoryStatus().data)
  if (!progress) return null

  const { percent } = progress
  const text = progressText(progress, t, language)

  return (
    <div className="memory-progress" role="status">
      <p>
        <LoaderCircle size={14} />
        {text}
      </p>
      <progress max={100} value={percent} aria-label={text} />
    </div>
  )
}

function progressText(progress: ReadingMemoryActiveProgress, t: Translate, locale: string): string {
  const { kind, count, total, percent } = progress
  if (kind === 'projection') return t('readingMemory.progress.buildingProjection', { count, total, percent })
  if (kind === 'semantic') return t('readingMemory.progress.buildingSemantic', { count, total, percent })
  return t('readingMemory.progress.downloadingModel', {
    downloaded: formatMegabytes(count, locale),
    total: formatMegabytes(total, locale),
    percent,
  })
}
