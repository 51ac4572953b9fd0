import { useMemo } from 'react'
import { articlePublishedDistillationCount } from '#core/reader/article-counts.ts'
import { useDesktopReaderSettings } from '#renderer/app/theme/reader-settings.ts'
import type { SourceSelectionComposer } from '#renderer/reader/selection/use-source-selection-composer.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { normalizeMessageSendShortcut, normalizeSelectionActionShortcuts } from '#core/settings/shortcuts.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { MessageSendShortcut, SelectionActionShortcuts } from '#shared/settings-types.ts'

/** What a reader works with: labels, display settings, shortcuts and the selection. */
export function useSourceReaderWorkspace({
  annotations,
  messageSendShortcut,
  selection,
  selectionActionShortcuts,
}: {
  annotations: Annotation[]
  messageSendShortcut?: MessageSendShortcut
  selection: SourceSelectionComposer
  selectionActionShortcuts?: SelectionActionShortcuts
}) {
  const [readerSettings, updateReaderSettings] = useDesktopReaderSettings()
  return {
    actionShortcuts: useMemo(
      () => normalizeSelectionActionShortcuts(selectionActionShortcuts),
      [selectionActionShortcuts],
    ),
    annotationTotals: useMemo(
      () => ({
        annotations: annotations.length,
        distillations: articlePublishedDistillationCount(annotations),
      }),
      [annotations],
    ),
    labels: useReaderLabels(),
    readerSettings,
    selection,
    sendShortcut: normalizeMessageSendShortcut(messageSendShortcut),
    updateReaderSettings,
  }
}
