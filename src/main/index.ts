import { enableOwnCompileCache } from './app/compile-cache.ts'

enableOwnCompileCache()
const { runApplication } = await import('./start/application.ts')
await runApplication()
