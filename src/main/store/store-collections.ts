// The way in to the library's shelves.

export {
  addCollectionMembers,
  createCollection,
  deleteCollection,
  listCollections,
  listLibraryPins,
  removeCollectionMember,
  renameCollection,
  setLibraryPin,
} from './library/collection-repository.ts'
export { listDistillationLibrary } from './library/distillation-library-repository.ts'
export { listLibraryCatalog } from './library/library-catalog-repository.ts'
