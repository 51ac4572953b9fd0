import { getSqliteExecutor } from '#main/db/connection.ts'
import * as rows from './articles/assistant-channels.ts'
import { readArticleAnnotation } from './articles/thread-reads.ts'
import { onOpenDatabase } from './on-open-database.ts'
import { searchReadingMemoryEntries, type ReadingMemorySearch } from './reading-memory/entry-search.ts'

// What an agent's run reads of the library and writes to it. Callers hold a database lease.

export const readArticleMeta = onOpenDatabase(rows.readArticleMetaRows)
export const readAgentName = onOpenDatabase(rows.readAgentNameRows)
export const readAnnotation = onOpenDatabase(readArticleAnnotation)
export const readChatSession = onOpenDatabase(rows.readChatSessionRows)
export const appendChatMessage = onOpenDatabase(rows.appendChatMessageRows)
export const findDeletedMessages = onOpenDatabase(rows.findDeletedMessageRows)
export const findDiscussion = onOpenDatabase(rows.findDiscussionRows)

export const searchReadingMemory = (search: ReadingMemorySearch) =>
  searchReadingMemoryEntries(search, getSqliteExecutor())
