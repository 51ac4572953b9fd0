import type { readingMemoryModelChannels } from '#ipc/reading-memory-model.ts'
import type { readingMemoryChannels } from '#ipc/reading-memory.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { Handlers } from '#main/ipc/requests.ts'
import type { ReadingMemory } from '#main/reading-memory/subsystem.ts'

export function readingMemoryHandlers(
  { subsystems }: DesktopIpcHandlerContext,
  { runtimes }: Pick<ReadingMemory, 'runtimes'>,
): Handlers<typeof readingMemoryChannels & typeof readingMemoryModelChannels> {
  const relations = async () => (await runtimes()).relations
  const library = async () => (await runtimes()).library
  const review = async () => (await runtimes()).review
  const controls = async () => (await runtimes()).controls

  return {
    'reading-memory:record-usage': (_request, key) => subsystems.notify('recordUsage', key),
    'reading-memory:confirm-privacy': async () => (await runtimes()).confirmPrivacy(),
    'reading-memory:relations:search': async ({ sender }, request) =>
      (await relations()).search(sender, request),
    'reading-memory:relations:judge': async ({ sender: { id } }, { requestId }) =>
      (await relations()).judge(id, requestId),
    'reading-memory:relations:cancel': async ({ sender: { id } }, { requestId }) =>
      (await relations()).cancel(id, requestId),
    'reading-memory:library:context': async (_request, request) => (await library()).context(request),
    'reading-memory:library:search': async ({ sender }, request) => (await library()).search(sender, request),
    'reading-memory:library:answer': async ({ sender: { id } }, { requestId }) =>
      (await library()).answer(id, requestId),
    'reading-memory:library:cancel': async ({ sender: { id } }, { requestId }) =>
      (await library()).cancel(id, requestId),
    'reading-memory:review:queue': async () => (await review()).queue(),
    'reading-memory:review:start': async ({ sender }, request) => (await review()).start(sender, request),
    'reading-memory:review:reveal': async ({ sender: { id } }, request) =>
      (await review()).reveal(id, request),
    'reading-memory:review:history': async ({ sender: { id } }, request) =>
      (await review()).history(id, request),
    'reading-memory:review:submit': async ({ sender: { id } }, request) =>
      (await review()).submit(id, request),
    'reading-memory:review:cancel': async ({ sender: { id } }, request) =>
      (await review()).cancel(id, request),
    'reading-memory:review:search-evidence': async ({ sender: { id } }, request) =>
      (await review()).searchEvidence(id, request),
    'reading-memory:review:compare-evidence': async ({ sender: { id } }, request) =>
      (await review()).compareEvidence(id, request),
    'reading-memory:model:status': async () => (await controls()).status(),
    'reading-memory:model:download': async (_request, source) => (await controls()).download(source),
    'reading-memory:model:cancel': async () => (await controls()).cancel(),
    'reading-memory:model:remove': async () => (await controls()).remove(),
    'reading-memory:index:pause': async () => (await controls()).pause(),
    'reading-memory:index:resume': async () => (await controls()).resume(),
    'reading-memory:index:rebuild': async () => (await controls()).rebuild(),
  }
}
