/*
 * Checks that scores are still saved at half the usual speed or better while a backup and then a
 * recovery kit are made. The setup fills a desktop database with 1,000 archers and 2,000 pictures.
 * Backups and saves go through the same database service, and each round measures the rate at rest
 * right before the rate under load.
 */
import { randomBytes } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { insertRows, updateRows } from '../../app/core/db/statements'
import { createSqliteBackupAdapter } from '../../app/desktop/services/backup/sqlite-backup.adapter'
import { createDesktopDbService } from '../../app/desktop/services/desktop-db.service'
import { createCompetition, insertCompetition } from '../support/competition'
import { useFolder } from '../support/folder'

const PICTURES = 2000
const PICTURE_BYTES = 100_000
const REST_MILLISECONDS = 2000

const dataFolder = useFolder()
const dbService = createDesktopDbService({ dataFolder })
const backups = createSqliteBackupAdapter({ dataFolder, dbService, appVersion: '', recoveryPage: '' })
const { database } = dbService

beforeAll(async () => {
  await insertCompetition(database, createCompetition({ archers: 1000 }))
  // Twenty transactions of 100 pictures, each about 10 MB, so that the 200 MB are never in memory
  // as one batch.
  for (let id = 0; id < PICTURES; id += 100) {
    const photos = Array.from({ length: 100 }, (_, index) => ({
      PhEnId: id + index,
      PhPhoto: randomBytes(PICTURE_BYTES),
    }))
    await database.transaction(insertRows('Photos', photos))
  }
}, 60_000)
afterAll(() => dbService.close())

/** How many scores are saved in a second, one after the other, until the work has ended. */
async function rateDuring(work: Promise<unknown>) {
  let isOver = false
  // `finally` also runs when the work fails, so the loop ends either way.
  const ended = work.finally(() => {
    isOver = true
  })
  const start = performance.now()
  let saves = 0
  while (!isOver) {
    // Goes round 1,000 ids, from 10001 to 11000 and back, and writes a new score each time.
    await database.transaction([updateRows('Qualifications', { QuScore: saves }, { QuId: 10_001 + (saves % 1000) })])
    saves++
    // Each comes from the page, in a turn of its own.
    await new Promise(setImmediate)
  }
  await ended
  // 500 saves in 2,000 milliseconds make 250 a second.
  return (1000 * saves) / (performance.now() - start)
}

test('Scores saved while 200 MB go into a copy and a kit, against the same at rest', async () => {
  const ratios: number[] = []
  for (let round = 0; round < 3; round++) {
    const atRest = await rateDuring(new Promise((resolve) => setTimeout(resolve, REST_MILLISECONDS)))
    const meanwhile = await rateDuring(backups.createBackup().then(() => backups.createRecoveryKit()))
    ratios.push(meanwhile / atRest)
    console.log(`At rest ${atRest.toFixed(0)} a second, meanwhile ${meanwhile.toFixed(0)}`)
  }
  // The middle one of three, so a single odd round decides nothing: 0.4, 0.7 and 0.8 give 0.7. The
  // index 1 belongs to three rounds.
  const ratio = ratios.sort((a, b) => a - b)[1]!
  console.log(`Scores saved during a copy and a kit, against the same at rest: ${ratio.toFixed(2)} (at least 0.5)`)
  expect(ratio).toBeGreaterThanOrEqual(0.5)
}, 120_000)
