import type { ReadingMemoryModelSourceId, ReadingMemoryStatusSnapshot } from '#shared/reading-memory-model.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

/** Each answers with the status after its work. */
export interface ReadingMemoryModelChannels {
  'reading-memory:model:status': () => ReadingMemoryStatusSnapshot
  'reading-memory:model:download': (source: ReadingMemoryModelSourceId) => ReadingMemoryStatusSnapshot
  'reading-memory:model:cancel': () => ReadingMemoryStatusSnapshot
  'reading-memory:model:remove': () => ReadingMemoryStatusSnapshot
  'reading-memory:index:pause': () => ReadingMemoryStatusSnapshot
  'reading-memory:index:resume': () => ReadingMemoryStatusSnapshot
  'reading-memory:index:rebuild': () => ReadingMemoryStatusSnapshot
}

const control = { roles: mainOnly, databaseIndependent: true, validation: noArgs } as const

export const readingMemoryModelIpcInvokeDescriptors = {
  'reading-memory:model:status': { ...control, route: ['readingMemory', 'model', 'status'] },
  'reading-memory:model:download': {
    ...control,
    route: ['readingMemory', 'model', 'download'],
    validation: 'schema',
  },
  'reading-memory:model:cancel': { ...control, route: ['readingMemory', 'model', 'cancel'] },
  'reading-memory:model:remove': { ...control, route: ['readingMemory', 'model', 'remove'] },
  'reading-memory:index:pause': { ...control, route: ['readingMemory', 'index', 'pause'] },
  'reading-memory:index:resume': { ...control, route: ['readingMemory', 'index', 'resume'] },
  'reading-memory:index:rebuild': { ...control, route: ['readingMemory', 'index', 'rebuild'] },
} as const satisfies Descriptors<ReadingMemoryModelChannels>
