// Gives the application keychain entries of its own, so that its PIN does not reach the tests that run beside it.
import { getUserDataPath } from '#main/app/environment.ts'
import { openKeychain } from '#main/app/keychain.ts'
import { replaceSecretStore } from '#main/app/secrets.ts'

replaceSecretStore(openKeychain(`app.varelith.test:${getUserDataPath()}`))
