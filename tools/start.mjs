import { build, installPackages } from './prepare.mjs'

installPackages()
build('page', 'desktop')
await import('../dist/desktop/main.js')
