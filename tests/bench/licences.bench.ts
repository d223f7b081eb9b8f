/*
 * Measures searches in a list of 150,000 archers and the import of that list, from the desktop's
 * page and on MariaDB. The list, its deflated file and its table rows are made once when the
 * module loads and shared by both suites. Searches are held against one scan of the whole table,
 * imports against inserting the ready rows in one transaction.
 */
import { deflateSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { rowOf } from '../../app/core/db/rows'
import { LookUpEntries } from '../../app/core/db/schema/participants'
import { insertRows } from '../../app/core/db/statements'
import { writeWords } from '../../app/core/engine/archers/archer-search'
import { createArchersStore } from '../../app/core/engine/archers/archers.store'
import { desktopList, licenceRows, webList } from '../../app/core/engine/archers/licence-list'
import { createLicenceImport } from '../../app/core/node/licence-import'
import { useEdition } from '../journeys/support/edition'
import { useDatabase } from '../support/databases'
import { createLicenceList } from '../support/licence-list'
import { benchRatio } from './support/ratio'

const ARCHERS = 150_000
const list = createLicenceList(ARCHERS)
const file = deflateSync(JSON.stringify(list))
const rows = licenceRows(list, 'FRA', desktopList).rows.map((row) => rowOf(LookUpEntries, row))

/**
 * Seven columns of the archer and three for each of three clubs, 16 in all. The empty suffix gives
 * LueCountry, the others LueCountry2 and LueCountry3.
 */
const SEARCHED = ['LueCode', 'LueFamilyName', 'LueName', 'LueIocCode', 'LueDivision', 'LueClass', 'LueSubClass'].concat(
  ['', '2', '3'].flatMap((club) => [`LueCountry${club}`, `LueCoDescr${club}`, `LueCoShort${club}`]),
)
/**
 * The leading % keeps an index from narrowing the search, so every row is read and its columns
 * joined. Both searches are measured against this same scan.
 */
const scan = (db: Database) =>
  db.query(`SELECT COUNT(*) FROM LookUpEntries WHERE CONCAT_WS(' ', ${SEARCHED.join(', ')}) LIKE '%bertrand%'`)

function benchSearches(place: string, db: Database) {
  for (const [name, q] of [
    ['Two letters', 'ma'],
    ['Two words', 'emilie bertrand'],
  ] as const) {
    benchRatio(`${name} searched among 150,000 archers ${place}, against one bare scan for one word`, {
      atMost: 2,
      work: () => createArchersStore(db).listArchers({ q, iocCode: 'FRA' }),
      baseline: () => scan(db),
    })
  }
}

describe("from the desktop's page", () => {
  const { openPage, withDatabase } = useEdition('desktop')
  let page: Page
  beforeAll(async () => {
    page = await openPage()
    // The table is filled once for the whole suite. writeWords gets nothing but the database, so
    // the rows have to be there first.
    await withDatabase(async (db) => {
      await db.transaction(insertRows('LookUpEntries', rows))
      await writeWords(db)
    })
    // The user has chosen the file before the import begins.
    await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<input type="file" id="list">'))
    await page.locator('#list').setInputFiles({ name: 'list', mimeType: '', buffer: file })
  }, 60_000)

  // Only dialect and query exist here; the cast hides that from the compiler. A search that called
  // another method of Database would fail at run time.
  const db = {
    dialect: 'sqlite',
    // Search and scan both cross from the test into the page and on to the desktop's database, so
    // that way weighs on both sides.
    query: (sql, params = []) =>
      page.evaluate(([sql, params]) => window.desktopAPI!.db.query(sql, params), [sql, params] as const),
  } as Database
  benchSearches("from the desktop's page", db)

  // Its before step empties the table that beforeAll fills only once, which is why the searches
  // are declared ahead of it.
  benchRatio("A list of 150,000 archers imported from the desktop's page, against its rows written bare", {
    atMost: 2.5,
    rounds: 5,
    work: () =>
      page.evaluate(async () => {
        // Reading the chosen file into memory is part of the measured import.
        const bytes = new Uint8Array(await document.querySelector<HTMLInputElement>('#list')!.files![0]!.arrayBuffer())
        await window.desktopAPI!.db.importLookupEntries({ file: { name: '', type: '', bytes } })
      }),
    // The bare rows do not pass through the page, so the limit of 2.5 also covers what handing
    // over the bytes costs.
    baseline: () => withDatabase((db) => db.transaction(insertRows('LookUpEntries', rows))),
    before: () => withDatabase((db) => db.execute('DELETE FROM LookUpEntries')),
  })
})

describe('on MariaDB', () => {
  const db = useDatabase('mysql')
  // Filled before each benchmark, so the import below may empty the table without harm to the
  // searches.
  beforeEach(() => db.transaction(insertRows('LookUpEntries', rows)), 60_000)
  benchSearches('on MariaDB', db)

  benchRatio('A list of 150,000 archers imported on MariaDB, against its rows written bare', {
    atMost: 2.5,
    rounds: 5,
    // The deflated bytes go in as they are; inflating and parsing them belong to the work.
    work: () => createLicenceImport(db, webList).importArchersFile({ file: { name: '', type: '', bytes: file } }),
    baseline: () => db.transaction(insertRows('LookUpEntries', rows)),
    before: () => db.execute('DELETE FROM LookUpEntries'),
  })
})
