import type { z } from 'zod'
import type { RendererRole } from '#shared/app.ts'

// A request channel is declared once: who may ask, what is given, and what comes back. Windows load these
// declarations too, so a schema is made only when the main process asks for it.

export type SchemaModule = typeof import('./schemas/index.ts')

export const mainOnly = ['main'] as const satisfies RendererRole[]
export const annotationOnly = ['annotation'] as const satisfies RendererRole[]
export const annotationAndMain = ['annotation', 'main'] as const satisfies RendererRole[]

type DatabaseFlags =
  /** The handler takes the database over itself, so the request holds no lease at all. */
  | { databaseLifecycle?: true; databaseIndependent?: never }
  /** The lease covers the lock check only; the handler takes the leases it needs. */
  | { databaseIndependent?: true; databaseLifecycle?: never }

export type Channel = DatabaseFlags & {
  /** Where the channel's method stands on the bridge object. */
  method: string
  roles: readonly RendererRole[]
  /** The schema of each argument. Without it, the channel takes none. */
  args?: (schemas: SchemaModule) => readonly [z.ZodType, ...z.ZodType[]]
  reply: Reply<unknown>
  appLockBypass?: true
  /** The load-error screen needs it: a library that could not be opened counts as unlocked. */
  servesLoadError?: true
}

export type Channels = Record<string, Channel>

/** Exists for the types alone. */
interface Reply<Value> {
  readonly value?: Value
}

export const reply = <Value>(): Reply<Value> => ({})

type SchemasOf<Declared> = Declared extends { args: (schemas: SchemaModule) => infer Schemas }
  ? Schemas extends readonly z.ZodType[]
    ? Schemas
    : []
  : []

/** What a window gives, and what the handler receives. */
export type InputOf<Declared> = z.input<z.ZodTuple<SchemasOf<Declared>, null>>
export type ArgsOf<Declared> = z.output<z.ZodTuple<SchemasOf<Declared>, null>>
export type ReplyOf<Declared> = Declared extends { reply: Reply<infer Value> } ? Value : never
