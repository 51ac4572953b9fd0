import { mainOnly, reply, type Channels } from './channel.ts'

const request = { roles: mainOnly, databaseIndependent: true } as const

export const logChannels = {
  'log:clear': {
    method: 'diagnostics.log.clear',
    ...request,
    reply: reply<void>(),
  },
  'log:path': {
    method: 'diagnostics.log.getPath',
    ...request,
    reply: reply<string>(),
  },
  'log:read': {
    method: 'diagnostics.log.read',
    ...request,
    reply: reply<string>(),
  },
} as const satisfies Channels
