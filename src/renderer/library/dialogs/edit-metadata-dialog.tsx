import { useId, useState } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { Field } from '#renderer/app/kit/field.tsx'
import { Input } from '#renderer/app/kit/input.tsx'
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
  const [values, setValues] = useState({
    title: articleDisplayTitle(article),
    author: article.byline || article.pdf?.metadata.author || '',
  })
  const { error, setError, isRunning, submit } = useSubmission('library.editMetadata.saveFailed')

  function save() {
    const title = values.title.trim()
    if (title)
      submit(() => onSave({ articleId: article.id, title, byline: values.author.trim() }).then(onClose))
    else setError(t('library.editMetadata.titleRequired'))
  }

  return (
    <FormDialog
      title={t('library.editMetadata.title')}
      description={t('library.editMetadata.description')}
      error={error}
      onSubmit={save}
      onClose={onClose}
      actions={
        <>
          <CancelButton onClick={onClose} />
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
            value={values[name]}
            maxLength={MAX_FIELD_LENGTH}
            placeholder={t(`library.editMetadata.${name}Placeholder`)}
            autoComplete="off"
            onChange={(event) => {
              setValues({ ...values, [name]: event.target.value })
              setError('')
            }}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
