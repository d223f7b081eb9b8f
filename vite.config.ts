import { defineConfig } from 'vite'

/** The page. Its addresses are relative, so that it also runs below a folder of another site. */
export default defineConfig({
  root: 'app',
  base: './',
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    sourcemap: true,
  },
})
