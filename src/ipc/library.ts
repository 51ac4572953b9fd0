import type {
  Collection,
  CollectionDeletePatch,
  CollectionMembersPatch,
  CollectionUpsertPatch,
  CollectionWithMembers,
  ContentRef,
  DistillationLibraryPage,
  DistillationLibraryRequest,
  LibraryCatalogRequest,
  LibraryCatalogResult,
  LibraryPin,
  LibraryPinPatch,
  LibraryPinTarget,
} from '#shared/library.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface LibraryChannels {
  'distillation-library:list': (request: DistillationLibraryRequest) => DistillationLibraryPage
  'library-catalog:list': (request: LibraryCatalogRequest) => LibraryCatalogResult
  'library-collection:list': () => CollectionWithMembers[]
  'library-collection:create': (input: { name: string }) => {
    collection: Collection
    patch: CollectionUpsertPatch
  }
  'library-collection:rename': (input: { collectionId: string; name: string }) => CollectionUpsertPatch
  'library-collection:delete': (collectionId: string) => CollectionDeletePatch
  'library-collection:add-members': (input: {
    collectionId: string
    members: ContentRef[]
  }) => CollectionMembersPatch
  'library-collection:remove-member': (input: {
    collectionId: string
    member: ContentRef
  }) => CollectionMembersPatch
  'library-pin:list': () => LibraryPin[]
  'library-pin:set': (input: { target: LibraryPinTarget; pinned: boolean }) => LibraryPinPatch
}

export const libraryCollectionIpcInvokeDescriptors = {
  'distillation-library:list': {
    route: ['library', 'distillations', 'list'],
    roles: mainOnly,
    validation: 'schema',
  },
  'library-catalog:list': { route: ['library', 'catalog', 'list'], roles: mainOnly, validation: 'schema' },
  'library-collection:list': {
    route: ['library', 'collections', 'list'],
    roles: mainOnly,
    validation: noArgs,
  },
  'library-collection:create': {
    route: ['library', 'collections', 'create'],
    roles: mainOnly,
    validation: 'schema',
  },
  'library-collection:rename': {
    route: ['library', 'collections', 'rename'],
    roles: mainOnly,
    validation: 'schema',
  },
  'library-collection:delete': {
    route: ['library', 'collections', 'delete'],
    roles: mainOnly,
    validation: 'schema',
  },
  'library-collection:add-members': {
    route: ['library', 'collections', 'addMembers'],
    roles: mainOnly,
    validation: 'schema',
  },
  'library-collection:remove-member': {
    route: ['library', 'collections', 'removeMember'],
    roles: mainOnly,
    validation: 'schema',
  },
  'library-pin:list': { route: ['library', 'pins', 'list'], roles: mainOnly, validation: noArgs },
  'library-pin:set': { route: ['library', 'pins', 'set'], roles: mainOnly, validation: 'schema' },
} as const satisfies Descriptors<LibraryChannels>
