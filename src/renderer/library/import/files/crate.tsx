import { MousePointer2 } from 'lucide-react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import '#renderer/library/import/rabbit.css'
import './crate-art.css'

/** Shows what the drop zone is for: a file is carried to a crate and falls in as a book. */
export function LibraryImportCrate({ dragging, label }: { dragging: boolean; label: string }) {
  return (
    <span className={classNames('import-crate', dragging && 'is-dragging')} aria-hidden>
      <span className="import-crate-box">
        <span className="import-crate-book" />
        <span className="import-crate-book" />
        <span className="import-crate-file">{label}</span>
        <span className="import-crate-front" />
      </span>
      <MousePointer2 size={16} className="import-crate-pointer" />
      <span className="import-rabbit" />
    </span>
  )
}
