import { bringUpToDate } from './prepare.mjs'

bringUpToDate('page', 'desktop')
await import('../dist/desktop/main.js')
