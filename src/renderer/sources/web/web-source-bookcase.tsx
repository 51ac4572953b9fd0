import type { SourceReaderProps } from '#renderer/reader/bookcase-props.ts'
import { ArticleBody, useArticleBodyHtml } from './article-body.tsx'

export function WebSourceBookcase(props: SourceReaderProps) {
  return (
    <section className="source-bookcase source-reader-shell">
      <ArticleBody html={useArticleBodyHtml(props.content.article)} />
    </section>
  )
}
