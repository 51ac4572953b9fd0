import { serializeDesktopIpcError, type DesktopIpcReplyEnvelope } from '#ipc/errors/desktop-ipc-error.ts'
import { validateDesktopIpcInvokeArgs } from '#ipc/schemas/lookup.ts'
import {
  desktopIpcInvokeDescriptors,
  type DesktopIpcArgs,
  type DesktopIpcChannel,
  type DesktopIpcReply,
} from '#ipc/contract.ts'
import type { DesktopIpcInvokeDescriptor } from '#ipc/descriptor.ts'
import type { ShellWindow } from '#shell/types.ts'
import type { DesktopIpcPorts } from './ports.ts'
import { refuseSender } from './sender-guard.ts'

export type DesktopIpcHandler<Channel extends DesktopIpcChannel> = (
  sender: ShellWindow,
  ...args: DesktopIpcArgs<Channel>
) => DesktopIpcReply<Channel> | Promise<DesktopIpcReply<Channel>>

/** The one road of a request: sender, lease, lock, arguments, handler. */
export function createRequestDispatch({ shell, roles, withDatabaseLease, assertUnlocked }: DesktopIpcPorts) {
  const registered = new Set<string>()

  function handleDesktopIpc<Channel extends DesktopIpcChannel>(
    channel: Channel,
    handler: DesktopIpcHandler<Channel>,
  ): void {
    const descriptor: DesktopIpcInvokeDescriptor = desktopIpcInvokeDescriptors[channel]
    const checkLock = async () => {
      if (!descriptor.appLockBypass) await assertUnlocked(descriptor)
    }

    async function answer(sender: ShellWindow, args: unknown[]): Promise<unknown> {
      const refusal = refuseSender(roles, sender, { kind: 'invoke', channel, allowedRoles: descriptor.roles })
      if (refusal) throw refusal

      const handle = () => handler(sender, ...validateDesktopIpcInvokeArgs(channel, args))
      if (descriptor.databaseLifecycle) return checkLock().then(handle)
      if (descriptor.databaseIndependent) return withDatabaseLease(checkLock).then(handle)
      return withDatabaseLease(() => checkLock().then(handle))
    }

    registered.add(channel)
    shell.handle(channel, (sender, ...args): Promise<DesktopIpcReplyEnvelope> =>
      answer(sender, args).then(
        (value) => ({ ok: true, value }),
        (error: unknown) => ({ ok: false, error: serializeDesktopIpcError(error) }),
      ),
    )
  }

  function assertDesktopIpcRegistrationComplete(): void {
    const missing = Object.keys(desktopIpcInvokeDescriptors).filter((channel) => !registered.has(channel))
    if (missing.length > 0) throw new Error(`Missing desktop IPC handlers: ${missing.toSorted().join(', ')}`)
  }

  return { handleDesktopIpc, assertDesktopIpcRegistrationComplete }
}
