/*
 * Starts the desktop host with the built page; a failed start is printed and ends the process with
 * code 1.
 */
import { join } from 'node:path'
import { messageOf } from '../../core/errors'
import { appFolder } from '../../core/node/app-folder'
import { onStarterGone } from '../../core/node/starter'
import { builtPage } from '../shell/page'
import { startDesktop } from './host'

const pageFolder = process.env.MARWEN_PAGE_FOLDER ?? join(appFolder, '../dist/marwen/page')

// Set first, so that it also holds during the start.
onStarterGone(() => process.exit())
await startDesktop(builtPage(pageFolder)).catch((error) => {
  console.error(`Marwen cannot start: ${messageOf(error)}`)
  process.exit(1)
})
