import type { Stage } from '#renderer/app/kit/stage.ts'
import { StartupShell } from './startup-shell.tsx'
import { StoreLoadErrorScreen } from './store-load-error.tsx'

const logPath = '/home/reader/.config/Varelith/varelith-agent.log'

export default { bridge: { platform: 'linux' }, render: () => <StartupShell /> } satisfies Stage

export const tooNew = {
  render: () => (
    <StoreLoadErrorScreen
      error={{ code: 'DATABASE_TOO_NEW', requiredReaderLevel: 5, supportedReaderLevel: 4, logPath }}
      onRetry={() => {}}
    />
  ),
} satisfies Stage

export const unavailable = {
  render: () => <StoreLoadErrorScreen error={{ code: 'DATABASE_UNAVAILABLE', logPath }} onRetry={() => {}} />,
} satisfies Stage
