import { z } from 'zod'
import {
  MAX_TEXT_IMPORT_BATCH_BYTES,
  MAX_TEXT_IMPORT_BATCH_CHARS,
  MAX_TEXT_IMPORT_BATCH_FILES,
  MAX_TEXT_IMPORT_BODY_CHARS,
  MAX_TEXT_IMPORT_BYTES,
  MAX_TEXT_IMPORT_FIELD_CHARS,
  withinImportBudget,
} from '#ipc/article-import-boundary.ts'
import { textFormats } from '#shared/sources/article-types.ts'
import { arrayBufferSchema } from './scalars.ts'

export const fileNameSchema = z.string().min(1).max(512)
export const textFormatSchema = z.enum(textFormats)
export const textBodySchema = z.string().max(MAX_TEXT_IMPORT_BODY_CHARS)

// The browser reports an empty string for a file whose type is unknown.
export const mimeTypeSchema = z
  .string()
  .max(255)
  .transform((type) => type || undefined)
  .optional()

export const sourceFileSchema = (maxBytes: number) =>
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

export const textPrepareInputSchema = z.discriminatedUnion('kind', [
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

export const textCommitInputSchema = z.object({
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
