import { join } from 'node:path'
import { messageOf } from '../../core/errors'
import { builtPage } from '../shell/page'
import { startDesktop } from './host'

const pageFolder = process.env.MARWEN_PAGE_FOLDER ?? join(import.meta.dirname, '../../../dist/page')

await startDesktop(builtPage(pageFolder)).catch((error) => {
  console.error(`Marwen cannot start: ${messageOf(error)}`)
  process.exit(1)
})
