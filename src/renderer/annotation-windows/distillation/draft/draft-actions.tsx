import { Check, Pencil, Sparkles, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { formatDistillationMarkdown } from '#core/export/notes-markdown.ts'
import {
  useDistillation,
  useDistillationController,
} from '#renderer/annotation-windows/distillation/controller/context.ts'
import {
  canAskReviewer,
  canPublish,
  canUnpublish,
  isBlank,
  isPublished,
  type DistillationState,
} from '#renderer/annotation-windows/distillation/controller/state.ts'
import { articleExternalUrl } from '#renderer/app/kit/article-text.ts'
import { Button } from '#renderer/app/kit/button.tsx'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { SubmitShortcutTooltipContent } from '#renderer/app/kit/shortcut-tooltip.tsx'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { markdownExportLabels, MarkdownExportMenu } from '#renderer/common/markdown-export-menu.tsx'
import { OrganizeDiscussionConfirmDialog } from './organize-dialog.tsx'

export function DraftActions() {
  const { t } = useTexts()
  const { store, draft, organize, publication } = useDistillationController()
  const articleTitle = useDistillation(({ article }) => article.title)
  const blank = useDistillation((state) => isBlank(state.draft))
  const editing = useDistillation((state) => state.draftEditing)
  const previewing = useDistillation((state) => state.preview !== null)
  const published = useDistillation(isPublished)
  const mayPublish = useDistillation(canPublish)
  const mayUnpublish = useDistillation(canUnpublish)
  const mayOrganize = useDistillation(canAskReviewer)
  const [confirming, setConfirming] = useState(false)

  const editLabel = t(editing ? 'sedimentation.finishEditing' : 'sedimentation.editDraft')
  const publishLabel = t(published ? 'sedimentation.updatePublish' : 'sedimentation.publish')
  return (
    <>
      <MarkdownExportMenu
        buildMarkdown={() => draftMarkdown(store.getState())}
        buttonClassName="ui-icon-button"
        disabled={blank}
        fileName={`${articleTitle || t('discussion.untitledArticle')}-${t('markdownExport.distillation')}`}
      />
      <ReaderTooltip content={editLabel} side="bottom">
        <IconButton aria-label={editLabel} disabled={blank || previewing} onClick={draft.toggleEditing}>
          {editing ? <Check size={15} /> : <Pencil size={15} />}
        </IconButton>
      </ReaderTooltip>
      <div className="annotation-sedimentation-document-actions">
        {published && (
          <SecondaryAction
            description={t('sedimentation.unpublishTooltip')}
            disabled={!mayUnpublish}
            icon={Undo2}
            label={t('sedimentation.unpublish')}
            onClick={publication.unpublish}
          />
        )}
        <SecondaryAction
          description={t('sedimentation.organizeTooltip')}
          disabled={!mayOrganize}
          icon={Sparkles}
          label={t('sedimentation.organizeDiscussion')}
          onClick={() => setConfirming(true)}
        />
        <ReaderTooltip
          content={<SubmitShortcutTooltipContent label={publishLabel} shortcut="mod-enter" />}
          side="bottom"
        >
          <Button disabled={!mayPublish} onClick={publication.publish}>
            <Check size={14} />
            {publishLabel}
          </Button>
        </ReaderTooltip>
      </div>
      <OrganizeDiscussionConfirmDialog
        open={confirming}
        disabled={!mayOrganize}
        onCancel={() => setConfirming(false)}
        onConfirm={() => {
          setConfirming(false)
          void organize.run()
        }}
      />
    </>
  )
}

interface SecondaryActionProps {
  description: string
  disabled: boolean
  icon: typeof Check
  label: string
  onClick: () => void
}

function SecondaryAction({ description, disabled, icon: Icon, label, onClick }: SecondaryActionProps) {
  const tooltip = (
    <span className="annotation-sedimentation-action-tooltip">
      <strong>{label}</strong>
      {description}
    </span>
  )
  return (
    <ReaderTooltip content={tooltip} side="bottom">
      <Button variant="secondary" disabled={disabled} onClick={onClick}>
        <Icon size={14} />
        {label}
      </Button>
    </ReaderTooltip>
  )
}

function draftMarkdown({ article, annotation, draft }: DistillationState): string {
  return formatDistillationMarkdown({
    articleTitle: article.title,
    articleByline: article.byline,
    sourceUrl: article.sourceType === 'web' ? articleExternalUrl(article) : undefined,
    quote: annotation.anchor.exact,
    content: draft,
    labels: markdownExportLabels(),
  })
}
