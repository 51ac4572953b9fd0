import { lazy } from '#main/app/lazy.ts'
import type { AssistantSessions } from '#main/assistants/sessions/lifecycle.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import { sendAppMenuCommand } from '#main/windows/app-menu-command.ts'

const reviewTask = lazy(() => import('#main/assistants/sessions/review-task.ts'))

export function registerAssistantIpc(context: DesktopIpcHandlerContext, assistants: AssistantSessions): void {
  const { handleDesktopIpc, runAgentStreamIpc, getMainWindow, sendRevealPassage } = context

  handleDesktopIpc('assistant:save-article-text', (_sender, { articleId, snapshot }) =>
    assistants.texts.save(articleId, snapshot),
  )
  handleDesktopIpc('assistant:has-article-text', (_sender, articleId) => assistants.texts.has(articleId))
  handleDesktopIpc('assistant:deliver', (_sender, request) => assistants.deliver(request))
  handleDesktopIpc('assistant:cancel', (_sender, request) => assistants.cancel(request))
  handleDesktopIpc('assistant:runs', (_sender, articleId) => assistants.activeRuns(articleId))

  handleDesktopIpc('assistant:reveal-passage', async (sender, passage) => {
    await getMainWindow()?.show()
    sendRevealPassage(sender, passage)
  })
  handleDesktopIpc('assistant:open-model-settings', async () => {
    await getMainWindow()?.show()
    sendAppMenuCommand('open-model-settings')
  })

  runAgentStreamIpc(
    'agent:distillation-review:stream',
    'AGENT_DISTILLATION_REVIEW_FAILED',
    async ({ payload }, stream) =>
      (await reviewTask()).executeAgentDistillationReviewTask(assistants, payload, stream),
  )
}
