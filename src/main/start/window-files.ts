import type { RequestListener, Server } from 'node:http'
import type { PageFiles } from '#shell/page-server.ts'
import { usesDevServer } from '#main/app/environment.ts'
import { appPath, pdfiumWasmPath } from '#main/app/paths.ts'

export function windowFiles(): PageFiles {
  const icon = appPath('resources/icon.png')
  return {
    folder: appPath('dist/windows'),
    // The browser asks for the first by itself and makes it the window's icon.
    extra: { '/favicon.ico': icon, '/icon.png': icon, '/pdfium/pdfium.wasm': pdfiumWasmPath() },
    dev: usesDevServer() ? serveSources : undefined,
  }
}

async function serveSources(server: Server): Promise<RequestListener> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    configFile: appPath('vite.config.ts'),
    root: appPath('src/renderer'),
    server: { middlewareMode: true, hmr: { server } },
    // Found only when the first PDF opens, it would make the page reload.
    optimizeDeps: { include: ['@embedpdf/pdfium'] },
  })
  return vite.middlewares
}
