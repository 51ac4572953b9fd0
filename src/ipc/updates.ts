import type { AppUpdateState, ReleaseNote, UpdateTrigger } from '#shared/app.ts'
import type { UiLanguage } from '#shared/settings-types.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface ReleaseNoteRequest {
  version: string
  source: 'local' | 'remote'
  language?: UiLanguage
}

/** The updater's failures live in the state that it answers. */
export interface UpdateChannels {
  'updates:check': () => AppUpdateState
  'updates:download': () => AppUpdateState
  'updates:get-status': () => AppUpdateState
  'updates:install': () => AppUpdateState
  'updates:simulate-available': (trigger: UpdateTrigger) => AppUpdateState
  'release-notes:get': (request: ReleaseNoteRequest) => ReleaseNote | null
}

const step = { roles: mainOnly, databaseIndependent: true, validation: noArgs } as const

export const updateIpcInvokeDescriptors = {
  'updates:check': { ...step, route: ['updates', 'check'] },
  'updates:download': { ...step, route: ['updates', 'download'] },
  'updates:get-status': { ...step, route: ['updates', 'getStatus'] },
  'updates:install': { ...step, route: ['updates', 'install'] },
  'updates:simulate-available': { ...step, route: ['updates', 'simulateAvailable'], validation: 'schema' },
  'release-notes:get': { ...step, route: ['updates', 'getReleaseNote'], validation: 'schema' },
} as const satisfies Descriptors<UpdateChannels>
