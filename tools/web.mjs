import { build, installPackages } from './prepare.mjs'

installPackages()
build('page', 'web')
await import('../dist/web/server.js')
