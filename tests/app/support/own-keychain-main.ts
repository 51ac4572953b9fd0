import './own-keychain.ts'
import { runApplication } from '#main/start/application.ts'

await runApplication()
