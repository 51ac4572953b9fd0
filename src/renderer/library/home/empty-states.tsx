import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import type { TextKey } from '#renderer/app/texts/i18n.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import {
  LibraryImportEntryGrid,
  type ImportOpeners,
  type WeReadEntry,
} from '#renderer/common/import-entry-grid.tsx'
import { ARTICLE_SOURCE_TYPES } from '#shared/sources/article-types.ts'
import { TYPE_FILTER_ICONS } from './type-filter.tsx'
import './empty-art.css'

interface LibraryEmptyProps {
  art: ReactNode
  title: string
  text: string
  className?: string
  children?: ReactNode
}

export function LibraryEmpty({ art, title, text, className, children }: LibraryEmptyProps) {
  return (
    <div className={classNames('library-empty', className)}>
      <div className="library-empty-art" aria-hidden>
        {art}
      </div>
      <div role="status">
        <h2>{title}</h2>
        <p>{text}</p>
      </div>
      {children}
    </div>
  )
}

export function LibraryMessageEmpty(props: {
  icon: LucideIcon
  title: TextKey
  text: TextKey
  className?: string
}) {
  const { t } = useTexts()
  const art = (
    <span className="library-empty-mark">
      <props.icon size={20} />
    </span>
  )
  return <LibraryEmpty art={art} title={t(props.title)} text={t(props.text)} className={props.className} />
}

export function LibraryFirstUseEmpty({ openers, weRead }: { openers: ImportOpeners; weRead: WeReadEntry }) {
  const { t } = useTexts()
  const art = ARTICLE_SOURCE_TYPES.map((type) => {
    const Icon = TYPE_FILTER_ICONS[type]
    return (
      <span key={type} className="library-empty-book">
        <Icon />
      </span>
    )
  })
  return (
    <LibraryEmpty
      art={art}
      title={t('library.empty.libraryTitle')}
      text={t('library.empty.libraryDescription')}
    >
      <LibraryImportEntryGrid {...openers} weRead={weRead} />
    </LibraryEmpty>
  )
}
