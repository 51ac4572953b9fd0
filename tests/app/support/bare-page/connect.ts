import { connectPage, type PageConnection } from '#shell/page/connection.ts'

declare global {
  var connection: PageConnection
  var windowToken: string | undefined
}

globalThis.windowToken = globalThis.varelithPort?.token
const connected = connectPage()
if (connected) globalThis.connection = connected
