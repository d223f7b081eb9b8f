/*
 * Measures how much later the first screen appears when 20 foreign modules are installed, one of
 * which hangs forever. The modules are written once into a folder set aside; each measured run
 * renames that folder to the place the server is told of and back afterwards.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll } from 'vitest'
import { useEdition } from '../journeys/support/edition'
import { useFolder } from '../support/folder'
import { benchRatio } from './support/ratio'
import { markFirstScreen } from './support/shown'

const MODULES = 20

const folder = useFolder()
const [installed, aside] = [join(folder, 'modules'), join(folder, 'aside')]
// Set before the edition is made and its page opened, so the folder is known by then.
process.env.MARWEN_MODULES_FOLDER = installed

/** The first one never finishes loading. */
function writeModules() {
  for (let number = 0; number < MODULES; number++) {
    const id = `tool-${number}`
    const manifest = { sdkVersion: '1.0.0', id, name: id, version: '1.0.0', runtimeCompatibility: ['marwen'] }
    const wait = number ? '' : 'await new Promise(() => {})\n'
    mkdirSync(join(aside, id), { recursive: true })
    writeFileSync(join(aside, id, 'module.manifest.js'), `${wait}export default ${JSON.stringify(manifest)}`)
  }
}

const { openPage } = useEdition('web')
let page: Page

beforeAll(async () => {
  writeModules()
  page = await openPage()
  await markFirstScreen(page)
})

/** Answers when the first screen was painted. */
async function open() {
  // Does not wait for the load event; the heading tells when the screen is there.
  await page.reload({ waitUntil: 'commit' })
  await page.getByRole('heading', { level: 1 }).waitFor()
  return page.evaluate(async () => {
    await new Promise(requestAnimationFrame)
    // The entry's start time counts from the start of this navigation, so it is already the
    // duration wanted.
    return performance.getEntriesByName('shown')[0]!.startTime
  })
}

benchRatio('Opening the page with 20 modules of others, one of which never loads, against none', {
  atMost: 1.2,
  async work() {
    renameSync(aside, installed)
    try {
      // The answer for tool-1 proves that the page did ask for the modules. Waiting for it does
      // not lengthen the time returned.
      const [shown] = await Promise.all([open(), page.waitForResponse(/tool-1\/module\.manifest/)])
      return shown
    } finally {
      // Also runs after a failure: the baseline needs the folder gone, and the next rename needs
      // it aside.
      renameSync(installed, aside)
    }
  },
  baseline: open,
})
