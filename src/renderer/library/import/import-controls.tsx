import { Plus } from 'lucide-react'
import { Button } from '#renderer/app/kit/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/app/kit/dropdown-menu.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { CrateIcon, CratePlusIcon } from '#renderer/common/crate-icons.tsx'
import { importEntries, type ImportOpeners } from '#renderer/common/import-entry-grid.tsx'
import './import-controls.css'

interface LibraryImportControlsProps extends ImportOpeners {
  onOpenCollectionPicker?: () => void
  onCreateCollection?: () => void
}

/** The add menu of the library's header. */
export function LibraryImportControls({
  onOpenCollectionPicker,
  onCreateCollection,
  ...openers
}: LibraryImportControlsProps) {
  const { t } = useTexts()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        render={
          <Button size="icon" className="library-add-button" aria-label={t('library.import.addContent')} />
        }
      >
        <Plus />
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        {importEntries.map(({ opener, Icon, menuText }) => (
          <DropdownMenuItem key={opener} onClick={() => openers[opener]()}>
            <Icon />
            {t(menuText)}
          </DropdownMenuItem>
        ))}
        {(onOpenCollectionPicker || onCreateCollection) && <DropdownMenuSeparator />}
        {onOpenCollectionPicker && (
          <DropdownMenuItem onClick={() => onOpenCollectionPicker()}>
            <CratePlusIcon />
            {t('library.collection.addExisting')}
          </DropdownMenuItem>
        )}
        {onCreateCollection && (
          <DropdownMenuItem onClick={() => onCreateCollection()}>
            <CrateIcon />
            {t('library.collection.create')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
