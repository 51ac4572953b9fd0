import { runApplication } from './app/application.ts'

await runApplication()
