import { join } from 'node:path'
import { builtPage } from '../shell/page'
import { startDesktop } from './host'

await startDesktop(builtPage(join(import.meta.dirname, '../../../dist/page')))
