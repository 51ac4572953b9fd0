import { ExternalLink } from 'lucide-react'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { articleExternalUrl, type ArticleAddresses } from './article-text.ts'
import { buttonVariants } from './button.tsx'
import { classNames } from './class-names.ts'
import { openInBrowser } from './open-in-browser.ts'

export function OpenArticleButton({
  article,
  iconOnly = false,
}: {
  article: ArticleAddresses
  iconOnly?: boolean
}) {
  const { t } = useTexts()
  const url = articleExternalUrl(article)
  const label = t('common.openOriginalLink')
  return (
    <button
      type="button"
      className={classNames(
        'open-article-button',
        buttonVariants({ variant: 'ghost', size: iconOnly ? 'icon' : 'sm' }),
      )}
      aria-label={label}
      title={url ? label : t('common.originalLinkUnavailable')}
      disabled={!url}
      onClick={() => openInBrowser(url)}
    >
      <ExternalLink />
      {!iconOnly && label}
    </button>
  )
}
