import type { Database } from '../../db/database'
import { createRowWriter, type WrittenRow } from '../../db/row-writer'
import { type RowValues, updateRows } from '../../db/statements'
import { type LiveColumn, readSchema } from '../../db/table-columns'
import { isForeign } from '../settings/protected-parameters'
import { renewParameter } from '../tournaments/renewed-parameters'
import { type NewIds, renewReferences } from '../tournaments/renewed-references'
import { ownedByEntry, tournamentColumns, tournamentReferences } from '../tournaments/tournament-references'
import { reportLoss, reportTable, type TableReport } from './import-report'
import { IMPORTED } from './import-tables'
import type { TournamentFile } from './tournament-file'

/** Whom others' rows name by a new id. */
const PEOPLE: Readonly<Record<string, { kind: keyof NewIds; id: string }>> = {
  Countries: { kind: 'country', id: 'CoId' },
  TournamentInvolved: { kind: 'involved', id: 'TiId' },
  Entries: { kind: 'entry', id: 'EnId' },
}

const idIn = (row: RowValues, column: string) => Number(row[column])

/** Of rows with the same key the last one counts. */
function lastOfEach(rows: readonly RowValues[], columns: readonly LiveColumn[]): readonly RowValues[] {
  const key = columns.filter((column) => column.key).map(({ name }) => name)
  if (!key.length || !key.every((name) => name in (rows[0] ?? {}))) return rows
  return [...new Map(rows.map((row) => [JSON.stringify(key.map((name) => String(row[name]))), row])).values()]
}

/**
 * Writes a file's rows for a competition that has its own row already. Its clubs, officials and archers get new ids,
 * which all other rows follow. Call it within a transaction.
 */
export async function importRows(
  db: Database,
  tournamentId: number,
  { tables }: TournamentFile,
  lostColumns: Readonly<Record<string, string[]>>,
): Promise<Record<string, TableReport>> {
  const columnsOf = await readSchema(db)
  const insertAll = createRowWriter(db)
  const ids: NewIds = { entry: new Map(), country: new Map(), involved: new Map() }
  const faces = new Set<number>()

  /** The rows as they stand in the new competition, without those that are nothing without somebody left behind. */
  function moved(table: string, rows: readonly RowValues[]): RowValues[] {
    const column = tournamentColumns.get(table)
    const owner = ownedByEntry[table]
    return rows
      .filter((row) => !owner || ids.entry.has(idIn(row, owner)))
      .map((row) => {
        const renewed = renewReferences(table, row, ids)
        if (column) renewed[column] = tournamentId
        return renewed
      })
  }

  async function takePeople(table: string, rows: readonly RowValues[]): Promise<WrittenRow[]> {
    const { kind, id } = PEOPLE[table]!
    const people = moved(table, rows)
    const formerIds = new Map(people.map((person) => [person, idIn(person, id)]))
    // The database numbers them anew, in the order in which they are written.
    for (const person of people) person[id] = null
    const written = await insertAll(table, people)
    const numbered = await db.query<{ id: number }>(
      `SELECT ${id} AS id FROM ${table} WHERE ${tournamentColumns.get(table)} = ? ORDER BY ${id}`,
      [tournamentId],
    )
    const accepted = written.filter(({ refusal }) => !refusal)
    for (const [index, { row }] of accepted.entries()) ids[kind].set(formerIds.get(row)!, numbered[index]!.id)
    return written
  }

  /** MariaDB takes no second club with the same code: its archers go to the first. */
  async function mergeClubs(clubs: readonly RowValues[]) {
    for (const { CoId, CoCode = null } of clubs.filter((club) => !ids.country.has(idIn(club, 'CoId')))) {
      const [twin] = await db.query<{ CoId: number }>(
        'SELECT CoId FROM Countries WHERE CoTournament = ? AND CoCode = ?',
        [tournamentId, CoCode],
      )
      if (twin) ids.country.set(Number(CoId), twin.CoId)
    }
  }

  /** Clubs name others as what they belong to, which only now have their ids. */
  async function joinParents(clubs: readonly RowValues[]) {
    const children = clubs.filter(({ CoParent1, CoParent2 }) => Number(CoParent1) || Number(CoParent2))
    await db.transaction(
      children.map((club) => {
        const { CoParent1 = 0, CoParent2 = 0 } = renewReferences('Countries', club, ids)
        return updateRows('Countries', { CoParent1, CoParent2 }, { CoId: ids.country.get(idIn(club, 'CoId')) ?? 0 })
      }),
    )
  }

  const takers: Record<string, (rows: readonly RowValues[]) => Promise<WrittenRow[]>> = {
    async TargetFaces(rows) {
      const written = await insertAll('TargetFaces', moved('TargetFaces', rows))
      for (const { row, refusal } of written) if (!refusal) faces.add(idIn(row, 'TfId'))
      return written
    },
    async Countries(rows) {
      const written = await takePeople('Countries', rows)
      await mergeClubs(rows)
      await joinParents(rows)
      return written
    },
    TournamentInvolved: (rows) => takePeople('TournamentInvolved', rows),
    Entries: (rows) =>
      takePeople(
        'Entries',
        rows.map((row) => (faces.has(idIn(row, 'EnTargetFace')) ? row : { ...row, EnTargetFace: 0 })),
      ),
    ModulesParameters(rows) {
      const taken = rows.filter(({ MpModule, MpParameter }) => !isForeign(String(MpModule), String(MpParameter)))
      const renewed = taken.map((row) => renewParameter(row, ids)).filter((row) => row !== null)
      return insertAll('ModulesParameters', moved('ModulesParameters', renewed))
    },
  }

  const reports: Record<string, TableReport> = {}
  for (const table of IMPORTED) {
    const rows = tables[table] ?? []
    if (!columnsOf(table).length) {
      reports[table] = reportLoss(rows.length, 'Table missing in current schema')
      continue
    }
    const written = await (takers[table]?.(rows) ?? insertAll(table, lastOfEach(moved(table, rows), columnsOf(table))))
    // Rows that all competitions share may stand here already.
    const isShared = tournamentReferences.globalTables.includes(table)
    reports[table] = reportTable(
      rows.length,
      isShared ? written.map(({ row }) => ({ row })) : written,
      lostColumns[table],
    )
  }
  for (const [table, rows] of Object.entries(tables)) {
    reports[table] ??= reportLoss(rows.length, 'Rows of this table would name others here')
  }
  return reports
}
