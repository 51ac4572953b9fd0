import { replaceSecretStore } from '#main/app/secrets.ts'
import { memorySecretStore } from '#tests/fixtures/secret-store.ts'

replaceSecretStore(memorySecretStore())
await import('./watched-main.ts')
