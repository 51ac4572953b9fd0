import { translationChannels } from '#ipc/translation.ts'
import type { TranslationSubsystem } from '#main/assistants/translation/subsystem.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { Handlers } from '#main/ipc/requests.ts'

export function translationHandlers(
  { sendTranslationUpdated }: DesktopIpcHandlerContext,
  { runtime }: TranslationSubsystem,
): Handlers<typeof translationChannels> {
  return {
    'article-translation:get-current': async (_request, scope) => (await runtime()).readCurrent(scope),
    'article-translation:translate': async ({ sender }, request) =>
      (await runtime()).translate(request, (update) => sendTranslationUpdated(sender, update)),
    'article-translation:stop': async (_request, scope) => (await runtime()).stop(scope),
    'article-translation:delete-current': async (_request, scope) => (await runtime()).deleteCurrent(scope),
  }
}
