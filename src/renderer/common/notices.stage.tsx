import { useState } from 'react'
import type { Stage } from '#renderer/app/kit/stage.ts'
import { appToast, islandControls } from '#renderer/app/state/notices.ts'
import { SettingsConfirmDialog } from './confirm-dialog.tsx'
import { AppIsland } from './island/app-island.tsx'

function Confirmation() {
  const [open, setOpen] = useState(true)
  return (
    <SettingsConfirmDialog
      open={open}
      title="Delete “Quiet rooms”?"
      description="This removes the item from the local library, including its highlights, thoughts, comments, and distilled notes."
      confirmLabel="Delete item"
      onConfirm={() => appToast.error('Could not delete the item')}
      onCancel={() => setOpen(false)}
    />
  )
}

export const overDialog = {
  render: () => (
    <>
      <Confirmation />
      <AppIsland />
    </>
  ),
  play() {
    appToast.warning('Translation finished', {
      description: 'Translated 24/25 paragraphs',
      action: { label: 'Show', doneLabel: 'Shown', onClick() {} },
    })
    islandControls.pause()
  },
} satisfies Stage

export const progress = {
  render: AppIsland,
  play() {
    appToast.progress('Importing', {
      description: 'Quiet rooms.epub',
      progress: { value: 0.3, label: '3/10' },
    })
    islandControls.pause()
  },
} satisfies Stage

export const compact = {
  render: AppIsland,
  play() {
    progress.play()
    islandControls.toggle()
  },
} satisfies Stage
