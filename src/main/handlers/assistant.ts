import type { AssistantSessions } from '#main/assistants/sessions/lifecycle.ts'
import { assistantChannels } from '#ipc/assistant.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { Handlers } from '#main/ipc/requests.ts'
import { sendAppMenuCommand } from '#main/windows/app-menu-command.ts'

export function assistantHandlers(
  { getMainWindow, sendRevealPassage }: DesktopIpcHandlerContext,
  assistants: AssistantSessions,
): Handlers<typeof assistantChannels> {
  return {
    'assistant:save-article-text': (_request, { articleId, snapshot }) =>
      assistants.texts.save(articleId, snapshot),
    'assistant:has-article-text': (_request, articleId) => assistants.texts.has(articleId),
    'assistant:deliver': (_request, request) => assistants.deliver(request),
    'assistant:cancel': (_request, request) => assistants.cancel(request),
    'assistant:runs': (_request, articleId) => assistants.activeRuns(articleId),
    'assistant:reveal-passage': async ({ sender }, passage) => {
      await getMainWindow()?.show()
      sendRevealPassage(sender, passage)
    },
    'assistant:open-model-settings': async () => {
      await getMainWindow()?.show()
      sendAppMenuCommand('open-model-settings')
    },
  }
}
