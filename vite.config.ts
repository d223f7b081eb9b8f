import { join } from 'node:path'
import { defineConfig, type Plugin } from 'vite'

const app = join(import.meta.dirname, 'app')

/** Tells the service worker the names of all built files, which are known last. */
const builtFiles: Plugin = {
  name: 'built-files',
  generateBundle(_options, bundle) {
    const files = Object.keys(bundle).filter((file) => file.startsWith('assets/') && !file.endsWith('.map'))
    const worker = bundle['sw.js']
    if (worker?.type === 'chunk') worker.code = worker.code.replace('BUILT_FILES', JSON.stringify(files))
  },
}

/** The page. Its addresses are relative, so that it also runs below a folder of another site. */
export default defineConfig({
  root: app,
  base: './',
  plugins: [builtFiles],
  build: {
    emptyOutDir: true,
    sourcemap: true,
    rolldownOptions: {
      input: ['index.html', 'sw.ts', 'desktop/main/bridge.ts'].map((file) => join(app, file)),
      // These two are asked for by name: by the browser, and by the document that the desktop host serves.
      output: { entryFileNames: ({ name }) => (/^(sw|bridge)$/.test(name) ? '[name].js' : 'assets/[name]-[hash].js') },
    },
  },
})
