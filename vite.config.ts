import { join } from 'node:path'
import { defineConfig } from 'vite'

const app = join(import.meta.dirname, 'app')

/** The page. Its addresses are relative, so that it also runs below a folder of another site. */
export default defineConfig({
  root: app,
  base: './',
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    sourcemap: true,
    rolldownOptions: {
      input: ['index.html', 'sw.ts', 'desktop/main/bridge.ts'].map((file) => join(app, file)),
      // These two are asked for by name: by the browser, and by the document that the desktop host serves.
      output: { entryFileNames: ({ name }) => (/^(sw|bridge)$/.test(name) ? '[name].js' : 'assets/[name]-[hash].js') },
    },
  },
})
