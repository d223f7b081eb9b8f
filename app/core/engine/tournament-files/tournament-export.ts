import { isKnownColumn, tablesMadeHere } from '../../db/added-columns'
import type { Database } from '../../db/database'
import type { RowValues } from '../../db/statements'
import { badRequest, notFound } from '../../errors'
import { isCredential } from '../settings/protected-parameters'
import { keyByKind, serialize, serializeText } from '../settings/serialized'
import { tournamentReferences } from '../tournaments/tournament-references'
import { PICTURES, readTournamentRows } from './tournament-rows'

type RowsById = Record<string, RowValues>

/** What Ianseo's tournament files hold: the competition's own row, its clubs and archers by id, and lists of rows. */
export interface TournamentExport {
  Tournament: RowValues
  Countries: RowsById
  Entries: RowsById
  [table: string]: RowValues | RowsById | RowValues[]
}

const byId = (rows: readonly RowValues[] = [], id: string): RowsById =>
  Object.fromEntries(rows.map((row) => [Number(row[id]), row]))

/** A competition as its file holds it; `complete` adds the archers' photos and the flags of their clubs. */
export async function buildTournamentExport(
  db: Database,
  tournamentId: number,
  { complete = false } = {},
): Promise<TournamentExport> {
  if (!(tournamentId > 0)) throw badRequest('Invalid tournament id')
  const [isMadeHere, tables] = await Promise.all([
    tablesMadeHere(db),
    readTournamentRows(db, tournamentId, complete ? [] : PICTURES),
  ])

  /** An added column is left out of rows where it is empty: another competition's file may have brought it along. */
  function written(table: string, rows: RowValues[]): RowValues[] {
    const dropped = tournamentReferences.dropColumns[table] ?? []
    const added = isMadeHere(table) ? Object.keys(rows[0] ?? {}).filter((name) => !isKnownColumn(table, name)) : []
    if (!dropped.length && !added.length) return rows
    const isLeftOut = (name: string, row: RowValues) =>
      dropped.includes(name) || (row[name] === null && added.includes(name))
    return rows.map((row) => Object.fromEntries(Object.entries(row).filter(([name]) => !isLeftOut(name, row))))
  }

  const lists = Object.fromEntries(Object.entries(tables).map(([table, rows]) => [table, written(table, rows)]))
  const [Tournament] = lists.Tournament ?? []
  if (!Tournament) throw notFound('Tournament not found')
  return {
    ...lists,
    Tournament,
    Countries: byId(lists.Countries, 'CoId'),
    Entries: byId(lists.Entries, 'EnId'),
    ModulesParameters: lists.ModulesParameters!.filter(
      ({ MpModule, MpParameter }) => !isCredential(String(MpModule), String(MpParameter)),
    ),
  }
}

const FORM = { boolean: (value: boolean) => `b:${value ? 1 : 0};`, key: keyByKind }

/** The export in Ianseo's serialized form: binary text, a row at a time, since pictures make it large. */
export function* serializeExport(payload: TournamentExport): Generator<string> {
  const { Tournament, ...tables } = payload
  yield `a:${Object.keys(payload).length}:{${serializeText('Tournament')}${serialize(Tournament, FORM)}`
  for (const [table, rows] of Object.entries(tables)) {
    yield `${serializeText(table)}a:${Object.keys(rows).length}:{`
    for (const [key, row] of Object.entries(rows)) yield keyByKind(key) + serialize(row, FORM)
    yield '}'
  }
  yield '}'
}

/** The name under which a competition's file is saved. */
export function tournamentFileName({ ToCode, ToId }: RowValues) {
  const name = String(ToCode ?? '')
    .trim()
    .replace(/[^\w.-]+/g, '-')
  return `${name || `tournament-${ToId}`}.ianseo`
}
