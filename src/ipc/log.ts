import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface LogChannels {
  'log:clear': () => void
  'log:path': () => string
  'log:read': () => string
}

export const logIpcInvokeDescriptors = {
  'log:clear': {
    route: ['diagnostics', 'log', 'clear'],
    roles: mainOnly,
    validation: noArgs,
    databaseIndependent: true,
  },
  'log:path': {
    route: ['diagnostics', 'log', 'getPath'],
    roles: mainOnly,
    validation: noArgs,
    databaseIndependent: true,
  },
  'log:read': {
    route: ['diagnostics', 'log', 'read'],
    roles: mainOnly,
    validation: noArgs,
    databaseIndependent: true,
  },
} as const satisfies Descriptors<LogChannels>
