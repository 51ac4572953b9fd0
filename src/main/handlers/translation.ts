import type { TranslationSubsystem } from '#main/assistants/translation/subsystem.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'

export function registerTranslationIpc(
  { handleDesktopIpc, sendTranslationUpdated }: DesktopIpcHandlerContext,
  { runtime }: TranslationSubsystem,
): void {
  handleDesktopIpc('article-translation:get-current', async (_sender, scope) =>
    (await runtime()).readCurrent(scope),
  )
  handleDesktopIpc('article-translation:translate', async (sender, request) =>
    (await runtime()).translate(request, (update) => sendTranslationUpdated(sender, update)),
  )
  handleDesktopIpc('article-translation:delete-current', async (_sender, scope) =>
    (await runtime()).deleteCurrent(scope),
  )
}
