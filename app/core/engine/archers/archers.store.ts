/*
 * Reads and writes the licence base, the table LookUpEntries, where a licence may have rows in
 * several countries. Creating and changing an archer take the same path under LICENCES_LOCK: the
 * sent fields are converted to what their columns take, names and licence are checked, the row is
 * written, the search words follow, and the stored row is read back as the answer. Reading needs
 * no lock.
 */
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import { noneWhereMissing } from '../../db/missing'
import type { LookUpEntriesRow } from '../../db/schema'
import { textFor } from '../../db/schema/columns'
import { LookUpEntries } from '../../db/schema/participants'
import { deleteRows, insertRow, type RowValues, updateRows } from '../../db/statements'
import { codedError, notFound } from '../../errors'
import { requireSeen } from '../operations/seen'
import {
  ARCHER_COLUMNS,
  type ArcherChange,
  type ArcherInput,
  archerOf,
  DEFAULT_COUNTRY,
  makeArcherCode,
} from './archer'
import { type ArcherQuery, listArchers, writeWords } from './archer-search'
import { readLicenceRows } from './licences'

/** Held by whoever writes the licence base. */
export const LICENCES_LOCK = 'licences'

/** The fields that were sent, as their columns take them: nobody is found by more of a licence than that. */
function readArcher(input: ArcherInput): ArcherInput {
  // Null counts as not sent, just like undefined, whereas an empty string stays in and can empty a
  // column.
  const names = Object.keys(ARCHER_COLUMNS) as (keyof ArcherInput)[]
  const given = names.filter((name) => input[name] !== undefined && input[name] !== null)
  return Object.fromEntries(given.map((name) => [name, textFor(LookUpEntries[ARCHER_COLUMNS[name]], input[name])]))
}

function rowOf(archer: ArcherInput): RowValues {
  const row: RowValues = Object.fromEntries(
    Object.entries(archer).map(([name, value]) => [ARCHER_COLUMNS[name as keyof ArcherInput], value]),
  )
  // The column holds a number: 'M' gives 0 and every other value 1.
  if (archer.gender !== undefined) row.LueSex = archer.gender === 'M' ? 0 : 1
  // No birth date is stored as null, not as an empty text.
  if (archer.birthDate === '') row.LueCtrlCode = null
  return row
}

/** The web reads names in capitals as texts write them: they are the same names. */
const asStored = (was: ArcherInput = {}, stored: ArcherInput): ArcherInput =>
  Object.fromEntries(
    (Object.entries(was) as [keyof ArcherInput, string][]).map(([name, seen]) => {
      // If 'Dupont' was seen and 'DUPONT' is stored, this gives 'DUPONT', so the comparison finds
      // no conflict. A real difference keeps the seen value and is still noticed.
      const now = stored[name] ?? ''
      return [name, folded(now) === folded(seen) ? now : seen]
    }),
  )

function requireNames({ familyName, name }: ArcherInput) {
  if (!familyName || !name) throw new Error('First name and last name are required.')
}

/** The rows of a licence: one for each country that lists it and, in Ianseo's own bases, for each category. */
const rowsOf = (db: Database, code: string) => readLicenceRows(db, [code])

/** Two archers of one country have two licences. */
async function requireFree(db: Database, code: string, iocCode: string) {
  // The answer holds only while the caller keeps LICENCES_LOCK, since the row is written
  // afterwards.
  const rows = await rowsOf(db, code)
  if (rows.some(({ LueIocCode }) => LueIocCode === iocCode))
    throw codedError('LICENCE_TAKEN', 'errors.LICENCE_TAKEN', { status: 409 })
}

/**
 * Puts '!' before each character that LIKE would interpret, and before '!' itself: '100%' becomes
 * '%100!%%'. The queries must therefore say ESCAPE '!'. No text gives '%%', which matches any
 * text.
 */
const containing = (text = '') => `%${text.replace(/[!%_]/g, '!$&')}%`

/** The licensed archers that all competitions share, by country. */
export function createArchersStore(db: Database) {
  // The condition goes into the SQL as it stands, so values belong in `params`, with the limit
  // last because its placeholder closes the query.
  const list = (condition: string, params: readonly (string | number)[]) =>
    db
      .query<LookUpEntriesRow>(
        `SELECT * FROM LookUpEntries WHERE ${condition} ORDER BY LueFamilyName, LueName LIMIT ?`,
        params,
      )
      .catch(noneWhereMissing)

  return {
    listArchers: ({ ioc, ...query }: ArcherQuery & { ioc?: string }) => listArchers(db, { iocCode: ioc, ...query }),

    async byLicence({ code }: { code: string }): Promise<LookUpEntriesRow | undefined> {
      // Rows come with the main licence first, so this is the one to show; without a row it is
      // undefined.
      const [row] = await rowsOf(db, code)
      return row
    },

    byName: ({ nom, prenom, limit = 50 }: { nom?: string; prenom?: string; limit?: number }) =>
      list("LueFamilyName LIKE ? ESCAPE '!' AND LueName LIKE ? ESCAPE '!'", [
        containing(nom),
        containing(prenom),
        limit,
      ]),

    byClub: ({ clubCode, limit = 200 }: { clubCode: string; limit?: number }) => {
      const columns = ['LueCountry', 'LueCoDescr', 'LueCoShort']
      // Each column has its own placeholder, so the same pattern is given three times before the
      // limit.
      return list(columns.map((column) => `${column} LIKE ? ESCAPE '!'`).join(' OR '), [
        ...columns.map(() => containing(clubCode)),
        limit,
      ])
    },

    createArcher: (input: ArcherInput): Promise<LookUpEntriesRow> =>
      db.exclusive(async (db) => {
        const archer = readArcher(input)
        requireNames(archer)
        // An empty code or country counts as none and gets the default, too.
        const code = archer.code || makeArcherCode()
        const iocCode = archer.iocCode || DEFAULT_COUNTRY
        await requireFree(db, code, iocCode)
        // The order of the spread matters: a sent gender replaces 'F', while the code and country
        // settled above replace what was sent.
        const row = {
          ...rowOf({ gender: 'F', ...archer, code, iocCode }),
          LueDivision: '',
          LueClass: '',
          LueDefault: 1,
        }
        await db.transaction([insertRow('LookUpEntries', row)])
        await writeWords(db)
        // Other countries may list the same licence, so the new row is picked by its country.
        return (await rowsOf(db, code)).find(({ LueIocCode }) => LueIocCode === iocCode)!
      }, LICENCES_LOCK),

    /** Changes the archer in the list of one country: others may have given the same licence to somebody else. */
    updateArcher: (change: ArcherChange): Promise<LookUpEntriesRow> =>
      db.exclusive(async (db) => {
        const given = readArcher(change)
        // Converted like the stored codes, or a code that its column had cut would no longer find
        // its row.
        const code = textFor(LookUpEntries.LueCode, change.originalCode) || given.code
        if (!code) throw new Error('Missing archer code.')
        const rows = await rowsOf(db, code)
        const countries = new Set(rows.map(({ LueIocCode }) => LueIocCode))
        // The original country goes first, then the new one if it lists the licence, then the only
        // one there is. Licence 14 in DEN and FRA without a country stays undecided and ends as
        // not found.
        const country =
          [change.originalIocCode, given.iocCode].find((known) => countries.has(known ?? '')) ??
          (countries.size === 1 ? rows[0]!.LueIocCode : undefined)
        const stored = rows.find(({ LueIocCode }) => LueIocCode === country)
        if (!stored) throw notFound('Archer not found')

        const before = archerOf(stored)
        requireSeen(before, { ...given, was: asStored(change.was, before) })
        // Fields that were not sent keep their stored values. An empty code or country keeps the
        // old one, but an empty name gets through and is refused next.
        const next = { ...before, ...given, code: given.code || before.code, iocCode: given.iocCode || before.iocCode }
        requireNames(next)
        // A mere change of case, '20A' to '20a', is no move; checking it would find the archer's
        // own row and refuse.
        const isMoved = folded(next.code) !== folded(stored.LueCode) || next.iocCode !== stored.LueIocCode
        if (isMoved) await requireFree(db, next.code, next.iocCode)
        // Built from the stored values, because `next` may already hold another code or country.
        // All rows of the licence in that country are changed.
        const key = { LueCode: stored.LueCode, LueIocCode: stored.LueIocCode }
        const forgotten: RowValues = db.dialect === 'sqlite' ? { LueWords: null } : {}
        await db.transaction([updateRows('LookUpEntries', { ...rowOf(next), ...forgotten }, key)])
        await writeWords(db)
        return (await rowsOf(db, next.code)).find(({ LueIocCode }) => LueIocCode === next.iocCode)!
      }, LICENCES_LOCK),

    /** Without a country, the archer leaves the lists of all. */
    async deleteArcher({ code, iocCode }: { code?: string; iocCode?: string }) {
      if (!code) throw new Error('Missing archer code.')
      // An empty country adds no condition. The answer is the same whether or not a row was there.
      const { sql, params } = deleteRows('LookUpEntries', { LueCode: code, ...(iocCode && { LueIocCode: iocCode }) })
      await db.execute(sql, params)
      return { ok: true, code }
    },
  }
}
export type ArchersStore = ReturnType<typeof createArchersStore>
