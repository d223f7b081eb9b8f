import type { Database } from '../../db/database'
import { takeIds } from '../../db/ids'
import { createRowWriter, type WrittenRow } from '../../db/row-writer'
import { type RowValues, updateRows } from '../../db/statements'
import { type LiveColumn, readSchema } from '../../db/table-columns'
import { isForeign } from '../settings/protected-parameters'
import { nextTournamentId } from '../tournaments/creation'
import { renewParameter } from '../tournaments/renewed-parameters'
import { type NewIds, renewReferences } from '../tournaments/renewed-references'
import { ownedByEntry, tournamentColumns, tournamentReferences } from '../tournaments/tournament-references'
import { reportLoss, reportTable, type TableReport } from './import-report'
import { IMPORTED } from './import-tables'
import type { TournamentFile } from './tournament-file'

/** Whom others' rows name, by the column with the id and the kind of reference. */
const PEOPLE = [
  ['Countries', 'CoId', 'country'],
  ['TournamentInvolved', 'TiId', 'involved'],
  ['Entries', 'EnId', 'entry'],
] as const
type People = (typeof PEOPLE)[number][0]

/** The ids that a new competition gets: its own, and the first of those for each table of people. */
export type TakenIds = Record<'Tournament' | People, number>

/** Takes ids that nobody has ever had, and sees that nothing stands under them. Call it within a transaction. */
export async function takeIdsFor(db: Database, { tables }: TournamentFile): Promise<TakenIds> {
  const Tournament = await nextTournamentId(db)
  const [Countries, TournamentInvolved, Entries] = [
    await takeIds(db, 'Countries', tables.Countries?.length),
    await takeIds(db, 'TournamentInvolved', tables.TournamentInvolved?.length),
    await takeIds(db, 'Entries', tables.Entries?.length),
  ]
  return { Tournament, Countries, TournamentInvolved, Entries }
}

const idIn = (row: RowValues, column: string) => Number(row[column])

/** Of rows with the same key the last one counts. */
function lastOfEach(rows: readonly RowValues[], columns: readonly LiveColumn[]): readonly RowValues[] {
  const key = columns.filter((column) => column.key).map(({ name }) => name)
  if (!key.length || !key.every((name) => name in (rows[0] ?? {}))) return rows
  return [...new Map(rows.map((row) => [JSON.stringify(key.map((name) => String(row[name]))), row])).values()]
}

/** Writes a file's rows as a new competition, under new ids for everybody. Call it within a transaction. */
export async function importRows(
  db: Database,
  taken: TakenIds,
  { tournament, tables }: TournamentFile,
  lostColumns: Readonly<Record<string, string[]>>,
): Promise<Record<string, TableReport>> {
  const columnsOf = await readSchema(db)
  const insertAll = createRowWriter(db, columnsOf)
  const ids: NewIds = { entry: new Map(), country: new Map(), involved: new Map() }
  const faces = new Set<number>()

  const [own] = await insertAll('Tournament', [{ ...tournament, ToId: taken.Tournament }])
  if (own?.refusal) throw new Error(own.refusal)

  // Clubs name each other, so everybody has a new id before anything is written.
  for (const [table, id, kind] of PEOPLE) {
    for (const [index, row] of (tables[table] ?? []).entries()) ids[kind].set(idIn(row, id), taken[table] + index)
  }

  /** The rows as they stand in the new competition, without those that are nothing without somebody left behind. */
  function moved(table: string, rows: readonly RowValues[]): RowValues[] {
    const column = tournamentColumns.get(table)
    const owner = ownedByEntry[table]
    return rows
      .filter((row) => !owner || ids.entry.has(idIn(row, owner)))
      .map((row) => {
        const renewed = renewReferences(table, row, ids)
        if (column) renewed[column] = taken.Tournament
        return renewed
      })
  }

  /** Nobody is named who was refused. */
  async function takePeople(table: People, rows: readonly RowValues[]): Promise<WrittenRow[]> {
    const [, id, kind] = PEOPLE.find(([name]) => name === table)!
    const written = await insertAll(
      table,
      moved(table, rows).map((row, index) => Object.assign(row, { [id]: taken[table] + index })),
    )
    for (const { row } of written.filter(({ refusal }) => refusal)) {
      const former = idIn(rows[idIn(row, id) - taken[table]]!, id)
      ids[kind].delete(former)
      if (table === 'Countries') await joinTwin(row, former)
    }
    return written
  }

  /** MariaDB takes no second club with the same code: whoever belongs to it goes to the first. */
  async function joinTwin({ CoTournament = 0, CoId = 0, CoCode = null }: RowValues, former: number) {
    const club = 'SELECT CoId FROM Countries WHERE CoTournament = ? AND CoCode = ?'
    const [twin] = await db.query<{ CoId: number }>(club, [CoTournament, CoCode])
    if (twin) ids.country.set(former, twin.CoId)
    for (const parent of ['CoParent1', 'CoParent2']) {
      const { sql, params } = updateRows('Countries', { [parent]: twin?.CoId ?? 0 }, { CoTournament, [parent]: CoId })
      await db.execute(sql, params)
    }
  }

  const takers: Record<string, (rows: readonly RowValues[]) => Promise<WrittenRow[]>> = {
    async TargetFaces(rows) {
      const written = await insertAll('TargetFaces', moved('TargetFaces', rows))
      for (const { row, refusal } of written) if (!refusal) faces.add(idIn(row, 'TfId'))
      return written
    },
    Countries: (rows) => takePeople('Countries', rows),
    TournamentInvolved: (rows) => takePeople('TournamentInvolved', rows),
    Entries: (rows) =>
      takePeople(
        'Entries',
        rows.map((row) => (faces.has(idIn(row, 'EnTargetFace')) ? row : { ...row, EnTargetFace: 0 })),
      ),
    ModulesParameters(rows) {
      const own = rows.filter(({ MpModule, MpParameter }) => !isForeign(String(MpModule), String(MpParameter)))
      const renewed = own.map((row) => renewParameter(row, ids)).filter((row) => row !== null)
      return insertAll('ModulesParameters', moved('ModulesParameters', renewed))
    },
  }

  const reports: Record<string, TableReport> = {}
  if (lostColumns.Tournament) reports.Tournament = reportTable(1, [own!], lostColumns.Tournament)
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
