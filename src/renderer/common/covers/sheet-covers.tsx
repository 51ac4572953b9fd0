import { useState, type ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { normalizeLabel, textLanguage } from '#renderer/common/item-display.ts'
import { coverTitle, pdfPageIndicator, webCoverSite } from './cover-rules.ts'
import type { CoverProps } from './ebook-book.tsx'
import { pdfThumbnails, siteIcons, useStoredArticleImage } from './stored-images.ts'

export function PdfCover({ article, className }: CoverProps) {
  const thumbnail = useStoredArticleImage(pdfThumbnails, article.id)
  const [failed, setFailed] = useState(false)
  return (
    <Sheet className={classNames('is-pdf-cover', className)}>
      <span className="article-cover-strip">
        <span>{pdfPageIndicator(article)}</span>
        <span>100%</span>
      </span>
      {thumbnail && !failed && (
        <img src={thumbnail} alt="" loading="lazy" draggable={false} onError={() => setFailed(true)} />
      )}
      {(thumbnail === null || failed) && <span className="article-cover-lines" />}
    </Sheet>
  )
}

export function WebCover({ article, className }: CoverProps) {
  const icon = useStoredArticleImage(siteIcons, article.id)
  const [failedIcon, setFailedIcon] = useState<string>()
  const { domain, letter, color } = webCoverSite(article)
  return (
    <Sheet className={classNames('is-web-cover', className)}>
      <span className="article-cover-strip">
        <i />
        <i />
        <i />
        <span />
      </span>
      {icon && icon !== failedIcon ? (
        <img
          className="article-cover-icon"
          src={icon}
          alt=""
          draggable={false}
          onError={() => setFailedIcon(icon)}
        />
      ) : (
        <span className="article-cover-icon" style={{ background: color }}>
          {letter}
        </span>
      )}
      {domain && <small>{domain}</small>}
      <Title article={article} />
    </Sheet>
  )
}

export function TextCover({ article, className }: CoverProps) {
  const author = normalizeLabel(article.byline)
  const format = article.text?.format === 'markdown' ? 'is-md' : 'is-txt'
  return (
    <Sheet className={classNames('is-text-cover', format, className)}>
      <Title article={article} />
      <span className="article-cover-lines" />
      {author && <small dir="auto">{author}</small>}
    </Sheet>
  )
}

function Sheet({ className, children }: { className: string; children: ReactNode }) {
  return (
    <span className={classNames('article-book is-flat-cover', className)} aria-hidden>
      <span className="article-cover-card">{children}</span>
    </span>
  )
}

function Title({ article }: CoverProps) {
  const title = coverTitle(article)
  return (
    <b dir="auto" lang={textLanguage(title)}>
      {title}
    </b>
  )
}
