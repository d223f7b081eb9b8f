import { join } from 'node:path'
import { messageOf } from '../../core/errors'
import { builtPage } from '../shell/page'
import { startDesktop } from './host'

await startDesktop(builtPage(join(import.meta.dirname, '../../../dist/page'))).catch((error) => {
  console.error(`Marwen cannot start: ${messageOf(error)}`)
  process.exit(1)
})
