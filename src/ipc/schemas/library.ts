import { z } from 'zod'
import {
  contentRefKinds,
  libraryCatalogSorts,
  libraryCatalogStatuses,
  libraryCatalogTypes,
} from '#shared/library.ts'
import { idSchema, pageSizeSchema, positivePageSchema, querySchema } from './scalars.ts'

export const collectionNameSchema = z.string().trim().min(1).max(160)
export const contentRefSchema = z.object({ id: idSchema, kind: z.enum(contentRefKinds) })

export const catalogRequestSchema = z.object({
  scope: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('library') }),
    z.object({ kind: z.enum(['collection', 'picker']), collectionId: idSchema }),
  ]),
  types: z.array(z.enum(libraryCatalogTypes)).max(libraryCatalogTypes.length).optional(),
  query: querySchema.optional(),
  sort: z.enum(libraryCatalogSorts).optional(),
  status: z.enum(libraryCatalogStatuses).optional(),
  page: positivePageSchema.optional(),
  pageSize: pageSizeSchema.optional(),
})
