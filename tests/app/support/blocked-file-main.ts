import { runApplication } from '#main/start/application.ts'

// As a system does that blocks unsigned files, it refuses to load the database's machine code.
const dlopen = process.dlopen.bind(process)
process.dlopen = (module, path, ...flags) =>
  dlopen(module, path.includes('better-sqlite3') ? import.meta.filename : path, ...flags)

await runApplication()
