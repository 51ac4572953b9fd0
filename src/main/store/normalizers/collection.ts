import type { collectionMembers, collections, libraryPins } from '#main/db/schema.ts'
import {
  contentRefKinds,
  libraryPinKinds,
  type Collection,
  type CollectionMember,
  type ContentRef,
  type LibraryPin,
} from '#shared/library.ts'
import { memberOf, recordField, trimmedStringField } from '#shared/runtime-guards.ts'

export function rowToCollection(row: typeof collections.$inferSelect): Collection {
  return {
    id: row.id,
    name: trimmedStringField(row.name) || '未命名合集',
    ...(row.desc ? { desc: row.desc } : {}),
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
  }
}

export function normalizeContentRef(value: unknown): ContentRef | undefined {
  const kind = memberOf(contentRefKinds, recordField(value, 'kind'))
  const id = trimmedStringField(recordField(value, 'id'))
  return kind && id ? { kind, id } : undefined
}

export function rowToCollectionMember(
  row: typeof collectionMembers.$inferSelect,
): CollectionMember | undefined {
  const member = normalizeContentRef({ kind: row.memberKind, id: row.memberId })
  return member && { collectionId: row.collectionId, member, addedAt: row.addedAt }
}

export function rowToLibraryPin(row: typeof libraryPins.$inferSelect): LibraryPin | undefined {
  const targetKind = memberOf(libraryPinKinds, row.targetKind)
  const targetId = trimmedStringField(row.targetId)
  return targetKind && targetId ? { targetKind, targetId, pinnedAt: row.pinnedAt } : undefined
}
