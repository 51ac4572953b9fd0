import {
  libraryPinKinds,
  type Collection,
  type CollectionDeletePatch,
  type CollectionMembersPatch,
  type CollectionUpsertPatch,
  type CollectionWithMembers,
  type DistillationLibraryPage,
  type LibraryCatalogResult,
  type LibraryPin,
  type LibraryPinPatch,
} from '#shared/library.ts'
import { mainOnly, reply, type Channels } from './channel.ts'

export const libraryChannels = {
  'distillation-library:list': {
    method: 'library.distillations.list',
    roles: mainOnly,
    args: ({ positivePageSchema, querySchema, z }) => [
      z.object({ page: positivePageSchema, pageSize: z.int().min(1).max(100), query: querySchema }).partial(),
    ],
    reply: reply<DistillationLibraryPage>(),
  },
  'library-catalog:list': {
    method: 'library.catalog.list',
    roles: mainOnly,
    args: ({ catalogRequestSchema }) => [catalogRequestSchema],
    reply: reply<LibraryCatalogResult>(),
  },
  'library-collection:list': {
    method: 'library.collections.list',
    roles: mainOnly,
    reply: reply<CollectionWithMembers[]>(),
  },
  'library-collection:create': {
    method: 'library.collections.create',
    roles: mainOnly,
    args: ({ collectionNameSchema, z }) => [z.object({ name: collectionNameSchema })],
    reply: reply<{
      collection: Collection
      patch: CollectionUpsertPatch
    }>(),
  },
  'library-collection:rename': {
    method: 'library.collections.rename',
    roles: mainOnly,
    args: ({ collectionNameSchema, idSchema, z }) => [
      z.object({ collectionId: idSchema, name: collectionNameSchema }),
    ],
    reply: reply<CollectionUpsertPatch>(),
  },
  'library-collection:delete': {
    method: 'library.collections.delete',
    roles: mainOnly,
    args: ({ idSchema }) => [idSchema],
    reply: reply<CollectionDeletePatch>(),
  },
  'library-collection:add-members': {
    method: 'library.collections.addMembers',
    roles: mainOnly,
    args: ({ contentRefSchema, idSchema, z }) => [
      z.object({ collectionId: idSchema, members: z.array(contentRefSchema).max(500) }),
    ],
    reply: reply<CollectionMembersPatch>(),
  },
  'library-collection:remove-member': {
    method: 'library.collections.removeMember',
    roles: mainOnly,
    args: ({ contentRefSchema, idSchema, z }) => [
      z.object({ collectionId: idSchema, member: contentRefSchema }),
    ],
    reply: reply<CollectionMembersPatch>(),
  },
  'library-pin:list': { method: 'library.pins.list', roles: mainOnly, reply: reply<LibraryPin[]>() },
  'library-pin:set': {
    method: 'library.pins.set',
    roles: mainOnly,
    args: ({ idSchema, z }) => [
      z.object({ pinned: z.boolean(), target: z.object({ id: idSchema, kind: z.enum(libraryPinKinds) }) }),
    ],
    reply: reply<LibraryPinPatch>(),
  },
} as const satisfies Channels
