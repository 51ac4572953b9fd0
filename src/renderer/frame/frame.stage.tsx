import { QueryClientProvider } from '@tanstack/react-query'
import type { Stage } from '#renderer/app/kit/stage.ts'
import { createAppQueryClient } from '#renderer/app/state/query-client.ts'
import type { DesktopStoreLoadErrorInfo } from '#shared/app.ts'
import { appInfo } from '#tests/fixtures/window-state.ts'
import { StartupShell } from './startup-shell.tsx'
import { StoreLoadErrorScreen } from './store-load-error.tsx'

const logPath = '/home/reader/.config/Varelith/varelith-agent.log'

export default { bridge: { platform: 'linux' }, render: () => <StartupShell /> } satisfies Stage

const queryClient = createAppQueryClient()

const loadError = (error: DesktopStoreLoadErrorInfo): Stage => ({
  bridge: { app: { getInfo: async () => appInfo } },
  render: () => (
    <QueryClientProvider client={queryClient}>
      <StoreLoadErrorScreen error={{ ...error, logPath }} onRetry={() => {}} />
    </QueryClientProvider>
  ),
})

export const tooNew = loadError({
  code: 'DATABASE_TOO_NEW',
  requiredReaderLevel: 5,
  supportedReaderLevel: 4,
})

export const unavailable = loadError({ code: 'DATABASE_UNAVAILABLE' })
