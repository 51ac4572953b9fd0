import type { ArticleActions } from '#renderer/app/state/actions/article-actions.ts'
import type { LibraryImportKind } from '#renderer/app/state/session/navigation.ts'
import { ArticleImportDialog } from './article/article-dialog.tsx'
import { FileImportDialog } from './files/file-dialog.tsx'
import type { SourceImportDialogProps } from './import-dialog.tsx'
import { TextImportDialog } from './text/text-dialog.tsx'

export interface ImportDialogSwitchProps extends SourceImportDialogProps {
  kind: LibraryImportKind
  actions: ArticleActions
}

export function ImportDialogSwitch({ kind, actions, ...props }: ImportDialogSwitchProps) {
  switch (kind) {
    case 'article':
      return (
        <ArticleImportDialog
          {...props}
          onImportArticleUrl={actions.importArticleUrl}
          onCancelArticleImport={actions.cancelArticleUrlImport}
        />
      )
    case 'ebook':
      return <FileImportDialog key={kind} {...props} kind={kind} onImportFile={actions.importEbookFile} />
    case 'pdf':
      return <FileImportDialog key={kind} {...props} kind={kind} onImportFile={actions.importPdfFile} />
    case 'text':
      return (
        <TextImportDialog
          onBusyChange={props.onBusyChange}
          onClose={props.onClose}
          onCommit={actions.commitTextImport}
        />
      )
  }
}
