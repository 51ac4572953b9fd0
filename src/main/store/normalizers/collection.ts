import {
  contentRefKinds,
  libraryPinKinds,
  type Collection,
  type CollectionMember,
  type ContentRef,
  type LibraryPin,
} from '#shared/library.ts'
import { memberOf, recordField, trimmedStringField } from '#shared/runtime-guards.ts'

export interface CollectionRow {
  id: string
  name: string
  desc: string | null
  created_at: string
  updated_at: string
}

export interface CollectionMemberRow {
  collection_id: string
  member_kind: string
  member_id: string
  added_at: string
}

export interface LibraryPinRow {
  target_kind: string
  target_id: string
  pinned_at: string
}

export function rowToCollection(row: CollectionRow): Collection {
  return {
    id: row.id,
    name: trimmedStringField(row.name) || '未命名合集',
    ...(row.desc ? { desc: row.desc } : {}),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  }
}

export function normalizeContentRef(value: unknown): ContentRef | undefined {
  const kind = memberOf(contentRefKinds, recordField(value, 'kind'))
  const id = trimmedStringField(recordField(value, 'id'))
  return kind && id ? { kind, id } : undefined
}

export function rowToCollectionMember(row: CollectionMemberRow): CollectionMember | undefined {
  const member = normalizeContentRef({ kind: row.member_kind, id: row.member_id })
  return member && { collectionId: row.collection_id, member, addedAt: row.added_at }
}

export function rowToLibraryPin(row: LibraryPinRow): LibraryPin | undefined {
  const targetKind = memberOf(libraryPinKinds, row.target_kind)
  const targetId = trimmedStringField(row.target_id)
  return targetKind && targetId ? { targetKind, targetId, pinnedAt: row.pinned_at } : undefined
}
