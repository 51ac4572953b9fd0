import { updateChannels } from '#ipc/updates.ts'
import type { Handlers } from '#main/ipc/requests.ts'
import type { Updates } from '#main/upkeep/updates/subsystem.ts'

export function updateHandlers({ updater }: Updates): Handlers<typeof updateChannels> {
  return {
    'updates:check': async () => (await updater()).check('manual'),
    'updates:download': async () => (await updater()).download(),
    'updates:get-status': async () => (await updater()).getState(),
    'updates:install': async () => (await updater()).install(),
    'updates:simulate-available': async (_request, trigger) => (await updater()).simulateAvailable(trigger),
    'release-notes:get': async (_request, request) =>
      (await import('#main/upkeep/updates/release-notes.ts')).getReleaseNote(request),
  }
}
