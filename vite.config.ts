import { defineConfig } from 'vite'

/** The page. Its addresses are relative, so that it also runs below a folder of another site. */
export default defineConfig({
  root: 'app',
  base: './',
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    sourcemap: true,
    rolldownOptions: {
      input: ['app/index.html', 'app/sw.ts', 'app/desktop/main/bridge.ts'],
      // These two are asked for by name: by the browser, and by the document that the desktop host serves.
      output: { entryFileNames: ({ name }) => (/^(sw|bridge)$/.test(name) ? '[name].js' : 'assets/[name]-[hash].js') },
    },
  },
})
