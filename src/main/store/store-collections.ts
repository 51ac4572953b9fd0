import { getDatabase } from '#main/db/connection.ts'
import type { LibraryCatalogRequest, LibraryCatalogResult } from '#shared/library.ts'
import { wholeLibraryRead } from './large-library.ts'
import { canUseRecentTopKFastPath } from './library/catalog-recent-page.ts'
import { normalizeCatalogRequest } from './library/catalog-request.ts'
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

const passOverCatalog = wholeLibraryRead(
  import.meta.resolve('./library/library-catalog-repository.ts'),
  readLibraryCatalogRows,
)

export async function listLibraryCatalog(request: LibraryCatalogRequest): Promise<LibraryCatalogResult> {
  const isByIndex = canUseRecentTopKFastPath(normalizeCatalogRequest(request))
  return isByIndex ? readLibraryCatalogRows(getDatabase(), request) : passOverCatalog(request)
}

export const listDistillationLibrary = onOpenDatabase(readDistillationLibraryRows)

export const listCollections = onOpenDatabase(readCollectionsWithMembersRows)
export const createCollection = onOpenDatabase(createCollectionRows)
export const renameCollection = onOpenDatabase(renameCollectionRows)
export const deleteCollection = onOpenDatabase(deleteCollectionRows)
export const addCollectionMembers = onOpenDatabase(addCollectionMembersRows)
export const removeCollectionMember = onOpenDatabase(removeCollectionMemberRows)

export const listLibraryPins = onOpenDatabase(readLibraryPinRows)
export const setLibraryPin = onOpenDatabase(setLibraryPinRows)
