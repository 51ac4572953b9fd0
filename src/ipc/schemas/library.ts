import { z } from 'zod'
import type { LibraryChannels } from '#ipc/library.ts'
import {
  contentRefKinds,
  libraryCatalogSorts,
  libraryCatalogStatuses,
  libraryCatalogTypes,
  libraryPinKinds,
} from '#shared/library.ts'
import { idSchema, pageSizeSchema, positivePageSchema, querySchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const collectionNameSchema = z.string().trim().min(1).max(160)
const contentRefSchema = z.object({ id: idSchema, kind: z.enum(contentRefKinds) })

const catalogRequestSchema = z.object({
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

export const libraryCollectionIpcInvokeSchemas: Schemas<LibraryChannels> = {
  'distillation-library:list': z.tuple([
    z.object({ page: positivePageSchema, pageSize: z.int().min(1).max(100), query: querySchema }).partial(),
  ]),
  'library-catalog:list': z.tuple([catalogRequestSchema]),
  'library-collection:create': z.tuple([z.object({ name: collectionNameSchema })]),
  'library-collection:rename': z.tuple([z.object({ collectionId: idSchema, name: collectionNameSchema })]),
  'library-collection:delete': z.tuple([idSchema]),
  'library-collection:add-members': z.tuple([
    z.object({ collectionId: idSchema, members: z.array(contentRefSchema).max(500) }),
  ]),
  'library-collection:remove-member': z.tuple([
    z.object({ collectionId: idSchema, member: contentRefSchema }),
  ]),
  'library-pin:set': z.tuple([
    z.object({ pinned: z.boolean(), target: z.object({ id: idSchema, kind: z.enum(libraryPinKinds) }) }),
  ]),
}
