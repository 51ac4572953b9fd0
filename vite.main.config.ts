import { dirname, relative } from 'node:path'
import { defineConfig, type Plugin } from 'vite'

const root = import.meta.dirname
const fromBuild = (path: string) => JSON.stringify(`../../${relative(root, path).replaceAll('\\', '/')}`)

/** Workers, migrations and resources are found beside their module's source, not beside the build. */
const sourcesStayInPlace: Plugin = {
  name: 'sources-stay-in-place',
  transform: {
    order: 'pre',
    filter: { id: { exclude: /node_modules/ }, code: /import\.meta\.(url|dirname)/ },
    handler: (code, id) =>
      code
        .replaceAll('import.meta.url', `new URL(${fromBuild(id)}, import.meta.url).href`)
        .replaceAll('import.meta.dirname', `(import.meta.dirname + '/' + ${fromBuild(dirname(id))})`),
  },
}

/** The main process in few files: Node takes longer to find and link hundreds than to run them. */
export default defineConfig({
  plugins: [sourcesStayInPlace],
  // All but what brings a native library, and the server of `npm run dev`.
  ssr: { noExternal: true, external: ['better-sqlite3', '@github/keytar', '@napi-rs/keyring', 'vite'] },
  build: {
    ssr: 'src/main/index.ts',
    outDir: 'dist/main',
    target: 'node26',
    rolldownOptions: {
      output: {
        entryFileNames: '[name].js',
        chunkFileNames: '[name]-[hash].js',
        // Each with all that it imports: first what the browser's launch needs, then what comes up beside it.
        codeSplitting: {
          groups: ['services', 'application'].map((name, priority) => ({
            name,
            test: new RegExp(`src/main/start/${name}\\.ts$`),
            priority,
          })),
        },
      },
    },
  },
})
