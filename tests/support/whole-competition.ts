/*
 * Builds competitions that have rows in every table a tournament file carries, and turns what a
 * database holds of one into text that can be compared. createWholeCompetition takes the rows of
 * createCompetition and fills the remaining tables from the schema, with references to the same
 * archers, clubs and officials. insertTables writes the result, and comparableRows reads a
 * competition back with ids replaced by positions. Two copies whose ids differ can so be compared
 * for equality.
 */
import type { Database } from '../../app/core/db/database'
import { type Column, ianseoTables, ownTables } from '../../app/core/db/schema'
import { insertRows, type RowValues } from '../../app/core/db/statements'
import { IMPORTED } from '../../app/core/engine/tournament-files/import-tables'
import { readTournamentRows } from '../../app/core/engine/tournament-files/tournament-rows'
import { renewReferences } from '../../app/core/engine/tournaments/renewed-references'
import { tournamentColumns, tournamentReferences } from '../../app/core/engine/tournaments/tournament-references'
import { type CompetitionOptions, createCompetition } from './competition'

const { entry, country, involved, teamOrEntry, entryList } = tournamentReferences
const tables = { ...ianseoTables, ...ownTables }

/** A value that the column holds on both databases, another one for each number. */
function valueFor({ sqlite, mysql }: Column, number: number) {
  // A zero byte, an apostrophe (39) and a byte that UTF-8 never uses (255) show whether binary
  // data survives quoting and text conversion.
  if (sqlite === 'BLOB') return new Uint8Array([0, 39, 255, number])
  if (sqlite === 'REAL') return number + 0.5
  if (sqlite === 'INTEGER') return number
  // The number fills a single digit here and in the times below, so it has to stay between 1 and
  // 9.
  if (mysql === 'DATE') return `2027-05-0${number}`
  if (mysql === 'TIME') return `0${number}:30:00`
  if (/^(DATETIME|TIMESTAMP)/.test(mysql)) return `2027-05-0${number} 09:30:00`
  // The first digits in the MySQL type are its length, or 100 where it names none. A column
  // shorter than 10 gets the bare digit; others get six characters with quotes, an accent and a
  // semicolon, which careless escaping or splitting of statements would break.
  const room = Number(/\d+/.exec(mysql)?.[0] ?? 100)
  return room < 10 ? `${number}` : `${number} "é";`
}

/** Two rows for a table, which name archers, clubs and officials wherever they can. */
function rowsFor(table: string, tournamentId: number, people: Record<'entries' | 'clubs' | 'officials', number[]>) {
  const { entries, clubs, officials } = people
  return [1, 2].map((number) => {
    const row: RowValues = Object.fromEntries(
      Object.entries(tables[table]!)
        .filter(([, column]) => !column.autoIncrement)
        .map(([name, column]) => [name, valueFor(column, number)]),
    )
    const name = (columns: readonly string[] = [], ids: readonly number[]) => {
      // Ids are dealt out in turn: of two archers, row 1 names the second in its first column and
      // the first in its next, and row 2 the other way round.
      for (const [index, column] of columns.entries()) row[column] = ids[(number + index) % ids.length]!
    }
    name(entry[table], entries)
    name(country[table], clubs)
    name(involved[table], officials)
    for (const column of entryList[table] ?? []) row[column] = JSON.stringify(entries.slice(0, 2))
    const [isTeam, member] = teamOrEntry[table] ?? []
    // Row 1 is an archer's (flag 0, first entry) and row 2 a team's (flag 1, first club), so both
    // meanings of the column occur.
    if (isTeam && member) Object.assign(row, { [isTeam]: number - 1, [member]: number === 1 ? entries[0] : clubs[0] })
    const own = tournamentColumns.get(table)
    return own ? { ...row, [own]: tournamentId } : row
  })
}

/** A competition with rows in every table that its file brings along, each column filled. */
export function createWholeCompetition(options: CompetitionOptions = {}): Record<string, RowValues[]> {
  const { tournamentId = 1 } = options
  const competition: Record<string, RowValues[]> = createCompetition(options)
  // The zeros only fill the reference columns. The officials' own ids follow from the competition:
  // 10 and 11 for competition 1, 20 and 21 for competition 2.
  const officials = rowsFor('TournamentInvolved', tournamentId, { entries: [0], clubs: [0], officials: [0] }).map(
    (row, index) => ({ ...row, TiId: 10 * tournamentId + index, TiCountry: competition.Countries![0]!.CoId! }),
  )
  const people = {
    entries: competition.Entries!.map(({ EnId }) => Number(EnId)),
    clubs: competition.Countries!.map(({ CoId }) => Number(CoId)),
    officials: officials.map(({ TiId }) => TiId),
  }
  const further = IMPORTED.filter((table) => !competition[table] && table !== 'TournamentInvolved')
  // Later keys win, so the ModulesParameters row replaces the generated ones. Its value is PHP's
  // serialized form, whose length counts UTF-8 bytes: 10 for eight characters, as both accented
  // letters take two.
  return {
    ...competition,
    TournamentInvolved: officials,
    ...Object.fromEntries(further.map((table) => [table, rowsFor(table, tournamentId, people)])),
    ModulesParameters: [
      { MpModule: 'Awards', MpParameter: 'Aw-Intro-1', MpTournament: tournamentId, MpValue: 's:10:"Été; "x"";' },
    ],
  }
}

export const insertTables = (db: Database, competition: Record<string, RowValues[]>) =>
  db.transaction(Object.entries(competition).flatMap(([table, rows]) => insertRows(table, rows)))

/**
 * Maps each id to its place from 1 on: ids 57 and 58 become 1 and 2. It relies on rows being read
 * in the same order for both competitions.
 */
const numbered = (rows: readonly RowValues[], id: string) =>
  new Map(rows.map((row, index) => [Number(row[id]), index + 1]))

/** What an import gives anew. */
const OWN = ['ToId', 'ToCode', 'ToCurrent', 'ToOptions', 'EnId', 'CoId', 'TiId', 'APId']

/** A competition's rows by table, with people and clubs by their order in place of their ids. */
export async function comparableRows(db: Database, tournamentId: number) {
  const found = await readTournamentRows(db, tournamentId)
  const ids = {
    entry: numbered(found.Entries!, 'EnId'),
    country: numbered(found.Countries!, 'CoId'),
    involved: numbered(found.TournamentInvolved!, 'TiId'),
  }
  // Values are compared as text, so the number 1 and the string "1" count as equal; bytes are
  // written in hex. The rows are sorted afterwards, so their order in a table does not matter.
  const comparable = (table: string, row: RowValues) =>
    Object.entries(renewReferences(table, row, ids))
      .filter(([name]) => !OWN.includes(name) && name !== tournamentColumns.get(table))
      .map(([name, value]) => `${name}: ${value instanceof Uint8Array ? Buffer.from(value).toString('hex') : value}`)
      .join(', ')
  return Object.fromEntries(
    Object.entries(found).map(([table, rows]) => [table, rows.map((row) => comparable(table, row)).sort()]),
  )
}
