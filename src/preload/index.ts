import { connectPage } from '#shell/page/connection.ts'
import { createVarelithDesktopApi } from './desktop-api.ts'

const transport = connectPage()
if (transport) window.varelithDesktop = createVarelithDesktopApi(transport)
