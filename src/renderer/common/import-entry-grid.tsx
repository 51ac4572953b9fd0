import { BookOpen, FileText, Globe, Type, type LucideIcon } from 'lucide-react'
import type { TextKey } from '#renderer/app/texts/i18n.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import './import-entry-grid.css'

export interface ImportOpeners {
  onAddWebArticle: () => void
  onAddEbook: () => void
  onAddPdf: () => void
  onAddText: () => void
}

interface ImportEntry {
  opener: keyof ImportOpeners
  Icon: LucideIcon
  title: TextKey
  hint: TextKey
  menuText: TextKey
}

/** The ways to bring something into the library, in the order of the tiles and of the add menu. */
export const importEntries: ImportEntry[] = [
  {
    opener: 'onAddWebArticle',
    Icon: Globe,
    title: 'library.empty.entry.webTitle',
    hint: 'library.empty.entry.webHint',
    menuText: 'library.import.addWebArticle',
  },
  {
    opener: 'onAddEbook',
    Icon: BookOpen,
    title: 'library.empty.entry.ebookTitle',
    hint: 'library.empty.entry.ebookHint',
    menuText: 'library.import.epubEbook',
  },
  {
    opener: 'onAddPdf',
    Icon: FileText,
    title: 'library.empty.entry.pdfTitle',
    hint: 'library.empty.entry.pdfHint',
    menuText: 'library.import.pdfDocument',
  },
  {
    opener: 'onAddText',
    Icon: Type,
    title: 'library.import.text.title',
    hint: 'library.empty.entry.textHint',
    menuText: 'library.import.text.menuEntry',
  },
]

export function LibraryImportEntryGrid(openers: ImportOpeners) {
  return (
    <div className="import-entry-grid">
      {importEntries.map((entry) => (
        <ImportEntryTile key={entry.opener} {...entry} onClick={openers[entry.opener]} />
      ))}
    </div>
  )
}

/** The three tiles of the first start. */
export function LibraryLocalImportEntryGrid(
  props: Omit<ImportOpeners, 'onAddText'> & { disabled?: boolean },
) {
  return (
    <div className="import-entry-grid">
      {importEntries.map(
        ({ opener, ...entry }) =>
          opener !== 'onAddText' && (
            <ImportEntryTile key={opener} {...entry} disabled={props.disabled} onClick={props[opener]} />
          ),
      )}
    </div>
  )
}

type ImportEntryTileProps = Pick<ImportEntry, 'Icon' | 'title' | 'hint'> & {
  disabled?: boolean
  onClick: () => void
}

function ImportEntryTile({ Icon, title, hint, disabled, onClick }: ImportEntryTileProps) {
  const { t } = useTexts()
  return (
    <button type="button" className="import-entry" disabled={disabled} onClick={() => onClick()}>
      <span className="import-entry-icon">
        <Icon />
      </span>
      <strong>{t(title)}</strong>
      <small>{t(hint)}</small>
    </button>
  )
}
