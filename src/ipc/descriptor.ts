import type { RendererRole } from '#shared/app.ts'

export const mainOnly: readonly RendererRole[] = ['main']
export const annotationOnly: readonly RendererRole[] = ['annotation']
export const annotationAndMain: readonly RendererRole[] = ['annotation', 'main']
export const noArgs = { exempt: 'no-args' } as const

type DatabaseFlags =
  /** The handler takes the database over itself, so the request holds no lease at all. */
  | { databaseLifecycle?: true; databaseIndependent?: never }
  /** The lease covers the lock check only; the handler takes the leases it needs. */
  | { databaseIndependent?: true; databaseLifecycle?: never }

export type DesktopIpcInvokeDescriptor = DatabaseFlags & {
  /** Where the channel's method stands on the bridge object. */
  route: readonly [string, string] | readonly [string, string, string]
  roles: readonly RendererRole[]
  validation: 'schema' | typeof noArgs
  appLockBypass?: true
  /** The load-error screen needs it: a library that could not be opened counts as unlocked. */
  servesLoadError?: true
}

export type ArgsOf<Method> = Method extends (...args: infer Args) => unknown ? Args : never

/** One descriptor for each channel of a family; exactly the channels without arguments go without a schema. */
export type Descriptors<Channels> = {
  [Channel in keyof Channels]: DesktopIpcInvokeDescriptor & {
    validation: ArgsOf<Channels[Channel]> extends [] ? typeof noArgs : 'schema'
  }
}
