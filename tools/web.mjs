import { build } from './build.mjs'
import { installPackages } from './packages.mjs'

installPackages()
await build('page', 'web')
await import('../dist/web/server.js')
