import type { ArticleUpsertPatch } from '#shared/library.ts'
import type { Article, TextFormat } from './article-types.ts'

export interface SourceFileImportInput {
  data: ArrayBuffer
  fileName: string
  mimeType?: string
}

export type SourceImportResult =
  | { status: 'imported'; article: Article; patch: ArticleUpsertPatch }
  | { status: 'duplicate'; article: Article }

export type ArticleUrlImportResult = SourceImportResult | { status: 'canceled' }

export interface ArticleRelinkResult {
  canceled: boolean
  patch?: ArticleUpsertPatch
}

export type TextImportPrepareRequest =
  | { kind: 'paste'; content: string; format: TextFormat }
  | { kind: 'files'; files: { fileName: string; data: ArrayBuffer }[] }

export type TextImportPreparedItem =
  | {
      ok: true
      format: TextFormat
      fileName?: string
      suggestedTitle: string
      suggestedAuthor?: string
      body: string
      frontMatter?: Record<string, string>
    }
  | { ok: false; fileName?: string; reason: 'empty' | 'binary' | 'undecodable' }

export interface TextImportCommitItem {
  title: string
  author?: string
  format: TextFormat
  body: string
  frontMatter?: Record<string, string>
}

export interface TextImportCommitInput {
  items: TextImportCommitItem[]
}

export interface TextImportCommitResult {
  articles: Article[]
  patches: ArticleUpsertPatch[]
}
