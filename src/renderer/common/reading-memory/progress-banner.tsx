import { LoaderCircle } from 'lucide-react'
import { formatMegabytes } from '#renderer/app/texts/bytes.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { useReadingMemoryStatus } from '#renderer/common/reading-memory-status.ts'
import { readingMemoryActiveProgress } from './active-progress.ts'
import './memory-kit.css'

export function ReadingMemoryProgressBanner() {
  const { t, language } = useTexts()
  const progress = readingMemoryActiveProgress(useReadingMemoryStatus().data)
  if (!progress) return null

  const { kind, count, total, percent } = progress
  const text = {
    downloading: () =>
      t('readingMemory.progress.downloadingModel', {
        downloaded: formatMegabytes(count, language),
        total: formatMegabytes(total, language),
        percent,
      }),
    projection: () => t('readingMemory.progress.buildingProjection', { count, total, percent }),
    semantic: () => t('readingMemory.progress.buildingSemantic', { count, total, percent }),
  }[kind]()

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
