import { useRef, useState } from 'react'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { ArticleRelinkResult } from '#shared/sources/import-types.ts'

export interface SourceRelink {
  label: string
  running: boolean
  start: () => void
}

/** Lets the user choose the file of an item again whose stored copy has gone. */
export function useSourceRelink(
  articleId: string,
  texts: 'ebookReader' | 'pdfReader',
  onRelinked: (result: ArticleRelinkResult) => void,
): SourceRelink {
  const { t } = useTexts()
  const [running, setRunning] = useState(false)
  const started = useRef(false)

  async function relink() {
    if (started.current) return
    started.current = true
    setRunning(true)
    try {
      const result = await getDesktopApi().article.relinkSourceFile(articleId)
      if (result.canceled) return
      appToast.success(t(`${texts}.relinkSuccess`))
      onRelinked(result)
    } catch (error) {
      console.warn('[reader] relink failed', error)
      appToast.error(t(`${texts}.relinkFailed`))
    } finally {
      started.current = false
      setRunning(false)
    }
  }

  return { label: t(`${texts}.relinkSource`), running, start: () => void relink() }
}
