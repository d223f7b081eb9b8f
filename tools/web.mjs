import { bringUpToDate } from './prepare.mjs'

bringUpToDate('page', 'web')
await import('../dist/web/server.js')
