/*
 * Makes recovery kits and restores a backup in the desktop and web editions, then checks what a
 * user gets to see. Both kit tests end in readKit, which loads a kit into the viewer and looks for
 * the 30 archers inserted before. The restore test inserts no competition itself, so one has to
 * stand in the desktop database already.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { readZip } from '../../app/recovery/zip-reader'
import { createCompetition, insertCompetition } from '../support/competition'
import { useEdition } from './support/edition'

const { openPage, withDatabase, folder } = useEdition('desktop')
const web = useEdition('web')

async function readKit(page: Page, kit: string | { name: string; mimeType: string; buffer: Buffer }) {
  await page.getByLabel('Open Recovery Kit').setInputFiles(kit)
  await page.getByRole('button', { name: 'Archers' }).click()
  expect(await page.getByText('30 rows').isVisible()).toBe(true)
  await page.getByRole('button', { name: 'Diagnostics' }).click()
  expect(await page.getByText('FAIL').count()).toBe(0)
}

test('the page inside a kit shows it without a network, opened as a file', async () => {
  await withDatabase((db) => insertCompetition(db, createCompetition({ archers: 30 })))
  const page = await openPage()
  await page.evaluate(() => window.desktopAPI!.backup.createRecoveryKit({ tournamentCode: 'TEST1', tournamentId: 1 }))
  const kits = join(folder, 'marwen/recovery-kits/TEST1')
  const kit = join(kits, readdirSync(kits)[0]!)
  const viewer = join(folder, 'open-kit.html')
  // A Buffer may be a view into a larger block of memory; the copy in a new Uint8Array has a
  // buffer with the bytes of the kit alone.
  writeFileSync(viewer, (await readZip(new Uint8Array(readFileSync(kit)).buffer)('open-kit.html'))!)
  // Offline before the page loads, so whatever it wanted from the network would fail.
  await page.context().setOffline(true)
  await page.goto(pathToFileURL(viewer).href)
  await readKit(page, kit)
})

test('the web server has the viewer too, and its kits open there', async () => {
  await web.withDatabase((db) => insertCompetition(db, createCompetition({ archers: 30 })))
  const page = await web.openPage()
  const answer = await page.request.post(new URL('api/v1/recovery-kits?download=1', page.url()).href, {
    data: { tournamentId: 1 },
  })
  await page.goto(new URL('recovery/index.html', page.url()).href)
  await readKit(page, { name: 'kit.zip', mimeType: 'application/zip', buffer: await answer.body() })
})

test('a restore makes other windows start anew before they can write', async () => {
  const [page, other] = [await openPage(), await openPage()]
  const ids = await page.evaluate(async () => {
    const { backup, db } = window.desktopAPI!
    await backup.create()
    await db.execute("UPDATE Tournament SET ToName = 'Changed since'")
    return (await backup.list()).map(({ id }) => id)
  })
  // A reload loses this title, which is how the test sees that the window has started anew.
  await other.evaluate(() => {
    document.title = 'Old'
  })
  // The loop has no end of its own: it stops when a write is rejected or the page under it goes
  // away.
  const write = async () => {
    for (;;) await window.desktopAPI!.db.execute("UPDATE Tournament SET ToName = 'Written by an old window'")
  }
  // Set up before the restore, so that the rejection has a handler whenever it comes.
  const cutOff = expect(other.evaluate(write)).rejects.toThrow()
  await Promise.all([
    other.waitForFunction(() => document.title !== 'Old'),
    page.evaluate((backupId) => window.desktopAPI!.backup.restore({ backupId }), ids[0]!),
  ])
  await cutOff
  // A write that slipped in after the restore would show its own name here.
  const names = await page.evaluate(() => window.desktopAPI!.db.query('SELECT ToName FROM Tournament'))
  expect(names).toEqual([{ ToName: 'Grand Prix du Val de Loire' }])
})
