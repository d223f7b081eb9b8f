/*
 * Replaces the whole programme of a competition with a given list of lines. Each line is laid over
 * its stored row, or over defaults if it is new, then gets an order number that no other line of
 * the same day and start has. The read, the comparison with what the caller saw and the write run
 * in one exclusive block, so they have to stay together inside it.
 */
import type { Database } from '../../db/database'
import { currentSqlDateTime } from '../../db/date-time'
import { rowOf } from '../../db/rows'
import { type SchedulerRow, ZERO_DATE, ZERO_DATE_TIME } from '../../db/schema'
import { Scheduler } from '../../db/schema/competition'
import { alignRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { codedError } from '../../errors'
import { notNegative } from '../../numbers'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { type ProgrammeLine, programLineId } from './programme-lines'

const textOf = (value: unknown) => String(value ?? '').trim()

/**
 * An empty start becomes 08:00:00, so a line without a start has to come as midnight, which is
 * what programLineChange sends. '09:30' becomes '09:30:00'.
 */
function startOf(time?: string) {
  const start = textOf(time).slice(0, 8) || '08:00:00'
  return start.length === 5 ? `${start}:00` : start
}

/** What each field of a line is stored as; what a line does not say stays as it is. */
const COLUMNS = {
  // Ten characters keep the date of a full date and time. An empty day becomes ZERO_DATE, with
  // which a new line is not taken up.
  day: (line) => ({ SchDay: textOf(line.day).slice(0, 10) || ZERO_DATE }),
  startTime: (line) => ({ SchStart: startOf(line.startTime) }),
  durationMinutes: (line) => ({ SchDuration: notNegative(line.durationMinutes) ?? 0 }),
  title: (line) => ({ SchTitle: textOf(line.title) }),
  subtitle: (line) => ({ SchSubTitle: textOf(line.subtitle) }),
  text: (line) => ({ SchText: textOf(line.text) }),
  sesType: (line) => ({ SchSesType: textOf(line.sesType).charAt(0).toUpperCase() || 'Z' }),
  sesOrder: (line) => ({ SchSesOrder: notNegative(line.sesOrder) ?? 0 }),
  descr: (line) => ({ SchDescr: textOf(line.descr) }),
  targets: (line) => ({ SchTargets: textOf(line.targets) }),
  location: (line) => ({ SchLocation: textOf(line.location) }),
  dateStart: (line) => ({ SchDateStart: textOf(line.dateStart) || ZERO_DATE_TIME }),
  dateEnd: (line) => ({ SchDateEnd: textOf(line.dateEnd) || ZERO_DATE_TIME }),
} satisfies Partial<Record<keyof ProgrammeLine, (line: ProgrammeLine) => Partial<SchedulerRow>>>

const NEW_LINE = rowOf(Scheduler, { SchDay: ZERO_DATE, SchStart: '08:00:00', SchSesType: 'Z' })

function rowFor(tournamentId: number, line: ProgrammeLine, stored?: SchedulerRow): SchedulerRow {
  // Only undefined means that a field was not mentioned: null or an empty string overwrites what
  // is stored. `uid` has no entry in COLUMNS, so it finds a stored row but never renames it.
  const given = Object.entries(COLUMNS).filter(([field]) => line[field as keyof ProgrammeLine] !== undefined)
  return {
    ...(stored ?? { ...NEW_LINE, SchTournament: tournamentId, SchUID: textOf(line.uid) || crypto.randomUUID() }),
    ...Object.assign({}, ...given.map(([, columnsOf]) => columnsOf(line))),
  }
}

/** A new line says at least when and what. */
const isComplete = ({ SchDay, SchTitle, SchSubTitle, SchText }: SchedulerRow) =>
  SchDay !== ZERO_DATE && Boolean(SchTitle || SchSubTitle || SchText)

const readRows = (db: Database, tournamentId: number) =>
  db.query<SchedulerRow>(
    'SELECT * FROM Scheduler WHERE SchTournament = ? ORDER BY SchDay, SchStart, SchOrder, SchUID',
    [tournamentId],
  )

/** Whether these are still the stored lines, whenever they were last written. */
function areStored(stored: readonly SchedulerRow[], read: readonly object[]) {
  // Laying each row over NEW_LINE fills in columns that it lacks and gives the keys one order, on
  // which the JSON text depends. The sorting makes the order of the rows irrelevant.
  const textOfRows = (rows: readonly object[]) =>
    rows.map((row) => JSON.stringify({ ...NEW_LINE, ...row, SchTimestamp: '' })).sort()
  return textOfRows(stored).join() === textOfRows(read).join()
}

/** The timed lines of a competition's programme, in the table that Ianseo's own pages show. */
export function createProgrammeStore(db: Database) {
  return {
    /**
     * Makes the list the competition's programme. Of a line that is stored already, `uid` alone is enough. `was` holds
     * the stored rows that the list was made from: where others stand by now, nothing is written.
     */
    replaceProgram: (
      tournamentId: number,
      { program, was }: { program: readonly ProgrammeLine[]; was?: { scheduler?: readonly object[] } },
    ) =>
      db.exclusive(async (db) => {
        const stored = await readRows(db, tournamentId)
        if (was?.scheduler && !areStored(stored, was.scheduler)) {
          throw codedError('PROGRAM_CHANGED', 'errors.CHANGED_MEANWHILE', { status: 409 })
        }
        const rows = program.flatMap((line) => {
          // Goes through programLineId, so a row without a SchUID is found by its place, such as
          // '2026-05-16 08:30:00 1'.
          const known = line.uid ? stored.find((row) => programLineId(row) === line.uid) : undefined
          const row = rowFor(tournamentId, line, known)
          // An incomplete new line is dropped without an error, while a stored one stays even if
          // its texts were emptied. A known line with a single key has only its `uid`, hence
          // nothing to change.
          return known || isComplete(row) ? [{ row, isUntouched: known && Object.keys(line).length === 1 }] : []
        })
        const placeOf = ({ SchDay, SchStart, SchOrder }: SchedulerRow) => [SchDay, SchStart, SchOrder].join(' ')
        // Places of untouched lines are reserved before any numbering; otherwise a changed line
        // further up the list could take the place of an untouched one below it.
        const taken = new Set(rows.flatMap(({ row, isUntouched }) => (isUntouched ? placeOf(row) : [])))
        const numbered = rows.map(({ row, isUntouched }, index) => {
          if (isUntouched) return row
          // The second line of the list starts with order 2; if an untouched line has 2 on the
          // same day and start, it gets 3.
          const placed = { ...row, SchOrder: index + 1 }
          while (taken.has(placeOf(placed))) placed.SchOrder++
          taken.add(placeOf(placed))
          return placed
        })
        // Together with the competition these are the columns of placeOf, so two lines in one
        // place would share a key.
        const key = ['SchTournament', 'SchDay', 'SchStart', 'SchOrder']
        const stamp = { SchTimestamp: currentSqlDateTime() }
        await db.transaction(alignRows('Scheduler', key, stored, await fitRows(db, 'Scheduler', numbered), stamp))
        return { ok: true }
      }, rankingLock(tournamentId)),
  }
}
