import { runApplication } from './start/application.ts'

await runApplication()
