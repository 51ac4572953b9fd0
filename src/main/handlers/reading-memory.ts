import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { ReadingMemory } from '#main/reading-memory/subsystem.ts'

export function registerReadingMemoryIpc(
  { handleDesktopIpc, subsystems }: Pick<DesktopIpcHandlerContext, 'handleDesktopIpc' | 'subsystems'>,
  { runtimes }: Pick<ReadingMemory, 'runtimes'>,
): void {
  const relations = async () => (await runtimes()).relations
  const library = async () => (await runtimes()).library
  const review = async () => (await runtimes()).review
  const controls = async () => (await runtimes()).controls

  handleDesktopIpc('reading-memory:record-usage', (_sender, key) => subsystems.notify('recordUsage', key))
  handleDesktopIpc('reading-memory:confirm-privacy', async () => (await runtimes()).confirmPrivacy())

  handleDesktopIpc('reading-memory:relations:search', async (sender, request) =>
    (await relations()).search(sender, request),
  )
  handleDesktopIpc('reading-memory:relations:judge', async ({ id }, { requestId }) =>
    (await relations()).judge(id, requestId),
  )
  handleDesktopIpc('reading-memory:relations:cancel', async ({ id }, { requestId }) =>
    (await relations()).cancel(id, requestId),
  )

  handleDesktopIpc('reading-memory:library:context', async (_sender, request) =>
    (await library()).context(request),
  )
  handleDesktopIpc('reading-memory:library:search', async (sender, request) =>
    (await library()).search(sender, request),
  )
  handleDesktopIpc('reading-memory:library:answer', async ({ id }, { requestId }) =>
    (await library()).answer(id, requestId),
  )
  handleDesktopIpc('reading-memory:library:cancel', async ({ id }, { requestId }) =>
    (await library()).cancel(id, requestId),
  )

  handleDesktopIpc('reading-memory:review:queue', async () => (await review()).queue())
  handleDesktopIpc('reading-memory:review:start', async (sender, request) =>
    (await review()).start(sender, request),
  )
  handleDesktopIpc('reading-memory:review:reveal', async ({ id }, request) =>
    (await review()).reveal(id, request),
  )
  handleDesktopIpc('reading-memory:review:history', async ({ id }, request) =>
    (await review()).history(id, request),
  )
  handleDesktopIpc('reading-memory:review:submit', async ({ id }, request) =>
    (await review()).submit(id, request),
  )
  handleDesktopIpc('reading-memory:review:cancel', async ({ id }, request) =>
    (await review()).cancel(id, request),
  )
  handleDesktopIpc('reading-memory:review:search-evidence', async ({ id }, request) =>
    (await review()).searchEvidence(id, request),
  )
  handleDesktopIpc('reading-memory:review:compare-evidence', async ({ id }, request) =>
    (await review()).compareEvidence(id, request),
  )

  handleDesktopIpc('reading-memory:model:status', async () => (await controls()).status())
  handleDesktopIpc('reading-memory:model:download', async (_sender, source) =>
    (await controls()).download(source),
  )
  handleDesktopIpc('reading-memory:model:cancel', async () => (await controls()).cancel())
  handleDesktopIpc('reading-memory:model:remove', async () => (await controls()).remove())
  handleDesktopIpc('reading-memory:index:pause', async () => (await controls()).pause())
  handleDesktopIpc('reading-memory:index:resume', async () => (await controls()).resume())
  handleDesktopIpc('reading-memory:index:rebuild', async () => (await controls()).rebuild())
}
