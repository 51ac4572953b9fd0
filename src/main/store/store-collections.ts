import {
  addCollectionMembersRows,
  createCollectionRows,
  deleteCollectionRows,
  readCollectionsWithMembersRows,
  readLibraryPinRows,
  removeCollectionMemberRows,
  renameCollectionRows,
  setLibraryPinRows,
} from './library/collection-repository.ts'
import { readDistillationLibraryRows } from './library/distillation-library-repository.ts'
import { readLibraryCatalogRows } from './library/library-catalog-repository.ts'
import { onOpenDatabase } from './on-open-database.ts'

export const listLibraryCatalog = onOpenDatabase(readLibraryCatalogRows)
export const listDistillationLibrary = onOpenDatabase(readDistillationLibraryRows)

export const listCollections = onOpenDatabase(readCollectionsWithMembersRows)
export const createCollection = onOpenDatabase(createCollectionRows)
export const renameCollection = onOpenDatabase(renameCollectionRows)
export const deleteCollection = onOpenDatabase(deleteCollectionRows)
export const addCollectionMembers = onOpenDatabase(addCollectionMembersRows)
export const removeCollectionMember = onOpenDatabase(removeCollectionMemberRows)

export const listLibraryPins = onOpenDatabase(readLibraryPinRows)
export const setLibraryPin = onOpenDatabase(setLibraryPinRows)
