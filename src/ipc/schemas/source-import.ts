import { z } from 'zod'
import {
  MAX_EBOOK_IMPORT_BYTES,
  MAX_PDF_IMPORT_BYTES,
  MAX_TEXT_IMPORT_BATCH_BYTES,
  MAX_TEXT_IMPORT_BATCH_CHARS,
  MAX_TEXT_IMPORT_BATCH_FILES,
  MAX_TEXT_IMPORT_BODY_CHARS,
  MAX_TEXT_IMPORT_BYTES,
  MAX_TEXT_IMPORT_FIELD_CHARS,
  withinImportBudget,
} from '#ipc/article-import-boundary.ts'
import type { SourceImportChannels } from '#ipc/source-import.ts'
import { textFormats } from '#shared/sources/article-types.ts'
import { arrayBufferSchema, httpUrlSchema, idSchema, requestIdSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const fileNameSchema = z.string().min(1).max(512)
const textFormatSchema = z.enum(textFormats)
const textBodySchema = z.string().max(MAX_TEXT_IMPORT_BODY_CHARS)

// Systems that do not know a file's type report it as the empty text.
const mimeTypeSchema = z
  .string()
  .max(255)
  .transform((type) => type || undefined)
  .optional()

const sourceFileSchema = (maxBytes: number) =>
  z.object({ data: arrayBufferSchema(maxBytes), fileName: fileNameSchema, mimeType: mimeTypeSchema })

const textFilesSchema = z
  .array(z.object({ fileName: fileNameSchema, data: arrayBufferSchema(MAX_TEXT_IMPORT_BYTES) }))
  .min(1)
  .max(MAX_TEXT_IMPORT_BATCH_FILES)
  .refine(
    (files) =>
      withinImportBudget(
        files.map((file) => file.data.byteLength),
        MAX_TEXT_IMPORT_BATCH_BYTES,
      ),
    'The files are too large together',
  )

const textPrepareInputSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('paste'), content: textBodySchema, format: textFormatSchema }),
  z.object({ kind: z.literal('files'), files: textFilesSchema }),
])

const textCommitItemSchema = z.object({
  title: z.string().trim().min(1).max(MAX_TEXT_IMPORT_FIELD_CHARS),
  author: z.string().max(MAX_TEXT_IMPORT_FIELD_CHARS).optional(),
  format: textFormatSchema,
  body: textBodySchema,
  frontMatter: z.record(z.string().max(200), z.string().max(2000)).optional(),
})

const textCommitInputSchema = z.object({
  items: z
    .array(textCommitItemSchema)
    .min(1)
    .max(MAX_TEXT_IMPORT_BATCH_FILES)
    .refine(
      (items) =>
        withinImportBudget(
          items.map((item) => item.body.length),
          MAX_TEXT_IMPORT_BATCH_CHARS,
        ),
      'The texts are too long together',
    ),
})

export const sourceImportIpcInvokeSchemas: Schemas<SourceImportChannels> = {
  'article:import-url': z.tuple([z.object({ requestId: requestIdSchema.optional(), url: httpUrlSchema })]),
  'article:import-url-cancel': z.tuple([requestIdSchema]),
  'article:relink-source-file': z.tuple([idSchema]),
  'ebook:import-file': z.tuple([sourceFileSchema(MAX_EBOOK_IMPORT_BYTES)]),
  'ebook:read-file': z.tuple([idSchema]),
  'pdf:import-file': z.tuple([sourceFileSchema(MAX_PDF_IMPORT_BYTES)]),
  'pdf:read-file': z.tuple([idSchema]),
  'pdf:get-thumbnail': z.tuple([idSchema]),
  'text:import-prepare': z.tuple([textPrepareInputSchema]),
  'text:import-commit': z.tuple([textCommitInputSchema]),
}
