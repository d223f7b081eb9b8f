import { build } from './build.mjs'
import { installPackages } from './packages.mjs'

installPackages()
await build('page', 'desktop')
await import('../dist/desktop/main.js')
