import './watch-turns.ts'
import { appPath } from '#main/app/paths.ts'

// As people run it: from its sources, it would take far longer to load.
await import(appPath('dist/main/index.js'))
