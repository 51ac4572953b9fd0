import type {
  ArticleRelinkResult,
  ArticleUrlImportRequest,
  ArticleUrlImportResult,
  SourceFileImportInput,
  SourceImportResult,
  TextImportCommitInput,
  TextImportCommitResult,
  TextImportPreparedItem,
  TextImportPrepareRequest,
} from '#shared/sources/import-types.ts'
import { mainOnly, type Descriptors } from './descriptor.ts'

export interface SourceImportChannels {
  'article:import-url': (request: ArticleUrlImportRequest) => ArticleUrlImportResult
  'article:import-url-cancel': (requestId: string) => boolean
  'article:relink-source-file': (articleId: string) => ArticleRelinkResult
  'ebook:import-file': (file: SourceFileImportInput) => SourceImportResult
  'ebook:read-file': (articleId: string) => ArrayBuffer
  'pdf:import-file': (file: SourceFileImportInput) => SourceImportResult
  'pdf:read-file': (articleId: string) => ArrayBuffer
  'pdf:get-thumbnail': (articleId: string) => string
  'text:import-prepare': (request: TextImportPrepareRequest) => { items: TextImportPreparedItem[] }
  'text:import-commit': (input: TextImportCommitInput) => TextImportCommitResult
}

export const sourceImportIpcInvokeDescriptors = {
  'article:import-url': {
    route: ['article', 'importUrl'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'article:import-url-cancel': {
    route: ['article', 'cancelUrlImport'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'article:relink-source-file': {
    route: ['article', 'relinkSourceFile'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'ebook:import-file': {
    route: ['article', 'ebook', 'importFile'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'ebook:read-file': { route: ['article', 'ebook', 'readFile'], roles: mainOnly, validation: 'schema' },
  'pdf:import-file': {
    route: ['article', 'pdf', 'importFile'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'pdf:read-file': { route: ['article', 'pdf', 'readFile'], roles: mainOnly, validation: 'schema' },
  'pdf:get-thumbnail': {
    route: ['article', 'pdf', 'getThumbnail'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'text:import-prepare': {
    route: ['article', 'text', 'prepareImport'],
    roles: mainOnly,
    validation: 'schema',
  },
  'text:import-commit': {
    route: ['article', 'text', 'commitImport'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
} as const satisfies Descriptors<SourceImportChannels>
