import { useId } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { Field } from '#renderer/app/kit/field.tsx'
import { Input } from '#renderer/app/kit/input.tsx'
import { useDraft } from '#renderer/app/state/use-draft.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { articleDisplayTitle } from '#renderer/common/item-display.ts'
import type { ArticleMetadataInput, ArticleSummary } from '#shared/sources/article-types.ts'
import { CancelButton, FormDialog } from './form-dialog.tsx'
import { useSubmission } from './use-submission.ts'

const MAX_FIELD_LENGTH = 1000

interface EditArticleMetadataDialogProps {
  article: ArticleSummary
  onSave: (input: ArticleMetadataInput) => Promise<unknown>
  onClose: () => void
}

export function EditArticleMetadataDialog({ article, onSave, onClose }: EditArticleMetadataDialogProps) {
  const { t } = useTexts()
  const id = useId()
  const place = { articleId: article.id }
  const fields = {
    title: useDraft(place, 'title', articleDisplayTitle(article)),
    author: useDraft(place, 'author', article.byline || article.pdf?.metadata.author || ''),
  }
  const { error, setError, isRunning, submit } = useSubmission('library.editMetadata.saveFailed')

  function close() {
    for (const field of Object.values(fields)) field.forget()
    onClose()
  }

  function save() {
    const title = fields.title.text.trim()
    const byline = fields.author.text.trim()
    if (title) submit(() => onSave({ articleId: article.id, title, byline }).then(close))
    else setError(t('library.editMetadata.titleRequired'))
  }

  return (
    <FormDialog
      title={t('library.editMetadata.title')}
      description={t('library.editMetadata.description')}
      error={error}
      onSubmit={save}
      onClose={close}
      actions={
        <>
          <CancelButton onClick={close} />
          <Button type="submit" disabled={isRunning()}>
            {t('library.editMetadata.save')}
          </Button>
        </>
      }
    >
      {(['title', 'author'] as const).map((name) => (
        <Field key={name} id={id + name} label={t(`library.editMetadata.${name}Label`)}>
          <Input
            id={id + name}
            dir="auto"
            value={fields[name].text}
            maxLength={MAX_FIELD_LENGTH}
            placeholder={t(`library.editMetadata.${name}Placeholder`)}
            autoComplete="off"
            onChange={(event) => {
              fields[name].change(event.target.value)
              setError('')
            }}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
