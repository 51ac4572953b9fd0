import { createEventDispatch } from './events.ts'
import type { DesktopIpcPorts } from './ports.ts'
import { createRequestDispatch } from './requests.ts'
import { createStreamGateway } from './streams.ts'

export type DesktopIpc = ReturnType<typeof createDesktopIpc>

/** The main side of the contract: where handlers of requests, events and streams are registered. */
export function createDesktopIpc(ports: DesktopIpcPorts) {
  return {
    ...createRequestDispatch(ports),
    onDesktopIpcMainEvent: createEventDispatch(ports),
    runAgentStreamIpc: createStreamGateway(ports),
  }
}
