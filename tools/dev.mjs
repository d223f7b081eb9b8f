import { installPackages, root, run } from './prepare.mjs'

/** `npm run dev` starts the desktop edition, `npm run dev web` the web edition; both reload on change. */
const edition = process.argv[2] === 'web' ? 'web' : 'desktop'

installPackages()
run(process.execPath, [
  `${root}/node_modules/tsx/dist/cli.mjs`,
  'watch',
  '--clear-screen=false',
  `tools/dev/${edition}.ts`,
])
