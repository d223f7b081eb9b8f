/*
 * Turns a parsed file into a new competition, or tells beforehand what it would become. Both ways
 * settle the code through the same rules, so a preview shows the code that an import with the same
 * request would use. An import checks the code, takes ids under the codes lock, then takes that
 * lock again to write the rows, refresh the options and, if wanted, make the competition current.
 * Columns have to be added before the rows are written, and what could not be kept goes into the
 * report.
 */
import { addColumns } from '../../db/added-columns'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { RowValues } from '../../db/statements'
import type { Fields } from '../../records'
import { CODES_LOCK, codeOf, holderOf } from '../tournaments/tournament-code'
import { refreshIanseoTournamentOptions } from '../tournaments/tournament-options'
import { summarize } from './import-report'
import type { ImportRules } from './import-rules'
import { IMPORTED } from './import-tables'
import type { TournamentFile } from './tournament-file'
import { importRows, takeIdsFor } from './tournament-import'

/** What its user may say otherwise than the file. */
const OVERRIDES = {
  name: 'ToName',
  startDate: 'ToWhenFrom',
  endDate: 'ToWhenTo',
  timezone: 'ToTimeZone',
  organizerCode: 'ToCommitee',
  organizerName: 'ToComDescr',
  ruleSetId: 'ToTypeSubRule',
}

export interface ImportRequest {
  /** The code that its user asks for; without one, the competition gets that of the file. */
  code?: string
  /**
   * Read by the keys of OVERRIDES; other keys have no effect, and blank text leaves the file's
   * value.
   */
  overrides?: Fields
  /** Whether the competition becomes the current one. */
  setCurrent?: boolean
}

/**
 * Null and absent values become empty text, while 0 stays '0'.
 */
const textIn = (row: RowValues | Fields, name: string) => String(row[name] ?? '')

/** Brings competitions in from their files, each as a new one. */
export function createTournamentImporter(db: Database, rules: ImportRules) {
  const targetCode = ({ tournament }: TournamentFile, requested = '') =>
    rules.targetCode(requested.trim(), textIn(tournament, 'ToCode'))

  // An empty code counts as free without a query, so a preview can pass one; requireCode refuses
  // it on its own.
  const isTaken = async (db: Database, code: string) => Boolean(code && (await holderOf(db, codeOf(code))))

  async function requireCode(db: Database, code: string) {
    const { noCode, invalidCode, codeTaken } = rules.refusals
    if (!code) throw new Error(noCode)
    if (!rules.codes.test(code)) throw new Error(invalidCode)
    if (await isTaken(db, code)) throw new Error(codeTaken)
  }

  /** The competition's own row, with what its user says otherwise. */
  function ownRow({ tournament }: TournamentFile, ToCode: string, overrides: Fields): RowValues {
    // An override that is blank after trimming yields no pair, so it cannot empty a column that
    // the file fills.
    const changes = Object.entries(OVERRIDES).flatMap(([name, column]) => {
      const text = textIn(overrides, name).trim()
      return text ? [[column, text] as const] : []
    })
    // ToCode and ToCurrent come last, so neither the file nor an override can set them: the row
    // starts as not current, whatever the file says.
    const row: RowValues = { ...tournament, ...Object.fromEntries(changes), ToCode, ToCurrent: 0 }
    // A short name from the file is kept even if the name is overridden. Without one, the first 60
    // characters of the name are used, but only if the rules ask for it or the user gave a name;
    // otherwise it stays empty.
    const isNamed = rules.namesShort || textIn(overrides, 'name').trim()
    return { ...row, ToNameShort: row.ToNameShort || (isNamed ? textIn(row, 'ToName').slice(0, 60) : '') }
  }

  // Tables that the file lacks are passed with no rows. The result goes to importRows as the lost
  // columns by table, which the reports show.
  const makeRoom = (db: Database, { tournament, tables }: TournamentFile) =>
    addColumns(db, {
      Tournament: [tournament],
      ...Object.fromEntries(IMPORTED.map((table) => [table, tables[table] ?? []])),
    })

  return {
    /** What the file holds, and the code that the competition would get. Nothing is written. */
    async preview(file: TournamentFile, requested?: string) {
      const { tournament, tables, inKit } = file
      const code = targetCode(file, requested)
      const count = (table: string) => tables[table]?.length ?? 0
      return {
        targetCode: code,
        targetCodeExists: await isTaken(db, code),
        name: textIn(tournament, 'ToName'),
        location: textIn(tournament, 'ToWhere'),
        venue: textIn(tournament, 'ToVenue'),
        startDate: textIn(tournament, 'ToWhenFrom'),
        endDate: textIn(tournament, 'ToWhenTo'),
        sessions: count('Session'),
        entries: count('Entries'),
        qualifications: count('Qualifications'),
        countries: count('Countries'),
        targets: count('AvailableTarget'),
        events: count('Events'),
        hasFinals: count('Finals') + count('FinSchedule') > 0,
        dbVersion: textIn(tournament, 'ToDbVersion'),
        ...rules.details(tournament),
        ...(inKit && { inKit }),
      }
    },

    async importFile(file: TournamentFile, { code: requested, overrides = {}, setCurrent = true }: ImportRequest = {}) {
      const start = performance.now()
      const code = targetCode(file, requested)
      // Asked before any column is added or id taken, so a refused code leaves nothing behind.
      await requireCode(db, code)
      // MariaDB commits whatever is under way when a table changes.
      const lostBefore = db.dialect === 'mysql' ? await makeRoom(db, file) : undefined
      // In a transaction of its own: whoever else needs ids would wait for the whole import.
      const taken = await db.exclusive((db) => takeIdsFor(db, file), CODES_LOCK)
      // The ids were taken in the earlier transaction, so a failure in here does not undo that.
      return db.exclusive(async (db) => {
        // The lock was free between the two transactions, so somebody else may have taken the code
        // since the first check.
        await requireCode(db, code)
        const tournamentId = taken.Tournament
        // importRows reads the schema as it starts, so the columns must be there by now.
        const lost = lostBefore ?? (await makeRoom(db, file))
        const renamed = { ...file, tournament: ownRow(file, code, overrides) }
        const reports = await importRows(db, taken, renamed, lost)
        await refreshIanseoTournamentOptions(db, tournamentId)
        // One statement sets ToCurrent to 1 for the new competition and to 0 for the others.
        // Without it the new row keeps the 0 from ownRow.
        if (setCurrent) {
          await db.execute('UPDATE Tournament SET ToCurrent = (ToId = ?)', [tournamentId]).catch(noneWhereMissing)
        }
        return { tournamentId, report: summarize(reports, start) }
      }, CODES_LOCK)
    },
  }
}
export type TournamentImporter = ReturnType<typeof createTournamentImporter>
export type ImportPreview = Awaited<ReturnType<TournamentImporter['preview']>>
