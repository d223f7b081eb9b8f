/*
 * Writes or deletes divisions, classes, sub-classes, distance rows and target faces, each of them
 * a single row of its table. A table of kinds says which columns a request may set and which
 * values follow from the rest, so one routine serves them all. That routine settles the code,
 * reads the rows that could bear it, runs its checks, then lays the request's fields over the row
 * that stands and writes the result in one transaction.
 */
import type { Database } from '../../db/database'
import { rowOf } from '../../db/rows'
import { ianseoTables, type Row, type Table } from '../../db/schema'
import { DISTANCES } from '../../db/schema/columns'
import { TargetFaces } from '../../db/schema/targets'
import { alignRows, type RowValues } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { positive } from '../../numbers'
import type { Fields } from '../../records'
import { requireSeen } from '../operations/seen'
import type { TournamentDetails } from '../tournaments/tournament-details'
import { tournamentColumns } from '../tournaments/tournament-references'
import { codesIn, isSameCode, listOf } from './codes'
import { keyOf, type RuleRequest, requireCode, requireStanding, stampOf, valuesIn } from './rule-edit'
import type { RuleKind } from './rule-kinds'

/** A kind of item that is one row. */
interface PlainKind {
  /**
   * Looks up the columns and the owner column, and goes into the SQL text as it stands, so it has
   * to come from KINDS and not from a request.
   */
  table: string
  /** The column with the item's code, and what refusals call it. */
  code: string
  name: string
  /** The columns that a request may set. */
  settable: readonly string[]
  /** What follows from the rest. */
  follow(row: RowValues, edit: Edit): RowValues
}

interface Edit {
  tournament: TournamentDetails
  fields: Fields
  /**
   * The competition's own row; absent for a new item and for a shared face that is being taken
   * over.
   */
  stored?: RowValues
}

const numbered = (...patterns: string[]) =>
  patterns.flatMap((pattern) => [...DISTANCES].map((distance) => pattern + distance))

/** The metres that a distance's name begins with, as "70m-1" does; 0 where it is no such name. */
const metresIn = (name: unknown) => Number(/^\s*(\d+)\s*(?:m|$)/i.exec(String(name))?.[1] ?? 0)

/**
 * Partial, because events have several rows and links. editItem looks a kind up without a check,
 * so callers may pass it only the kinds listed here.
 */
const KINDS: Partial<Record<RuleKind, PlainKind>> = {
  division: {
    table: 'Divisions',
    code: 'DivId',
    name: 'Division code',
    settable: ['DivDescription', 'DivViewOrder', 'DivAthlete', 'DivIsPara'],
    follow: ({ DivId, DivDescription, DivWaDivision }) => ({
      DivDescription: DivDescription || DivId!,
      DivWaDivision: DivWaDivision || DivId!,
    }),
  },
  class: {
    table: 'Classes',
    code: 'ClId',
    name: 'Class code',
    settable: [
      ...['ClDescription', 'ClViewOrder', 'ClAgeFrom', 'ClAgeTo', 'ClValidClass', 'ClSex', 'ClAthlete'],
      ...['ClDivisionsAllowed', 'ClIsPara'],
    ],
    // Upper case comes before listOf, which then drops what became equal: "cw; cm CM" gives
    // "CM,CW".
    follow: ({ ClId, ClDescription, ClWaClass, ClValidClass }) => ({
      ClDescription: ClDescription || ClId!,
      ClWaClass: ClWaClass || ClId!,
      // Ianseo looks classes up in this list by its commas.
      ClValidClass: listOf(codesIn(ClValidClass).map((code) => code.toUpperCase())) || ClId!,
    }),
  },
  'sub-class': {
    table: 'SubClass',
    code: 'ScId',
    name: 'Sub-class code',
    settable: ['ScDescription', 'ScViewOrder'],
    follow: ({ ScId, ScDescription }) => ({ ScDescription: ScDescription || ScId! }),
  },
  distance: {
    table: 'TournamentDistances',
    code: 'TdClasses',
    name: 'Distance class filter',
    settable: numbered('Td', 'TdDist'),
    // Only distances whose name changed get new metres, and metres given in the fields win.
    // Renaming Td1 to "70m-1" sets TdDist1 to 70; a name without metres sets 0. For a new row
    // every distance counts as renamed.
    follow(row, { tournament, fields, stored }) {
      const renamed = [...DISTANCES].filter((distance) => row[`Td${distance}`] !== stored?.[`Td${distance}`])
      const metres = renamed.map((distance) => [`TdDist${distance}`, metresIn(row[`Td${distance}`])] as const)
      return {
        TdType: stored?.TdType ?? tournament.ToType,
        ...Object.fromEntries(metres.filter(([column]) => !(column in fields))),
      }
    },
  },
  'target-face': {
    table: 'TargetFaces',
    code: 'TfId',
    name: 'Target face id',
    settable: Object.keys(TargetFaces).filter((name) => !['TfId', 'TfTournament', 'TfTourRules'].includes(name)),
    follow: () => ({}),
  },
}

/** The id of a new face: neither those that all competitions share have it, nor an archer whose face was deleted. */
async function nextFace(db: Database, tournamentId: number) {
  // With faces up to 7 and an archer still on 9, the new id is 10. MAX is null where there are no
  // rows, which makes the first id 1.
  const [row] = await db.query<{ id: number }>(
    `SELECT MAX(id) AS id FROM (
       SELECT TfId AS id FROM TargetFaces WHERE TfTournament IN (?, 0)
       UNION ALL SELECT EnTargetFace FROM Entries WHERE EnTournament = ?) AS used`,
    [tournamentId, tournamentId],
  )
  return (row?.id ?? 0) + 1
}

function codeIn({ code }: PlainKind, { id, fields = {} }: RuleRequest) {
  const given = String(fields[code] ?? id ?? '').trim()
  // Anything but a positive number becomes empty, which lets editItem number a new face itself.
  if (code === 'TfId') return String(positive(given) ?? '')
  return code === 'TdClasses' ? given : given.toUpperCase()
}

/** Writes or deletes an item that is one row. */
export async function editItem(db: Database, tournament: TournamentDetails, request: RuleRequest) {
  const kind = KINDS[request.kind as RuleKind]!
  const { table, code, settable, follow } = kind
  const { action, fields = {}, was } = request
  const columns = ianseoTables[table]!
  const owner = tournamentColumns.get(table)!

  // An edited face that all competitions share becomes the competition's own.
  const rows = await db.query<RowValues>(`SELECT * FROM ${table} WHERE ${owner} IN (?, ?)`, [
    tournament.ToId,
    table === 'TargetFaces' ? 0 : tournament.ToId,
  ])
  const isNewFace = table === 'TargetFaces' && action === 'create'
  const asked = codeIn(kind, request) || (isNewFace ? String(await nextFace(db, tournament.ToId)) : '')
  requireCode(columns[code]!, kind.name, asked)
  const found = rows.filter((row) => isSameCode(row[code], asked))
  // Several own rows may share a code, as distances of different types do. Deleting takes them all
  // but leaves a shared face alone.
  const own = found.filter((row) => row[owner] === tournament.ToId)
  if (action === 'delete') return db.transaction(alignRows(table, keyOf(columns), own, []))

  // Documents read the distances of the competition's own type.
  const stored = own.find(({ TdType }) => TdType === tournament.ToType) ?? own[0]
  // A shared face serves as the starting point, yet stored stays undefined, so that the write adds
  // a copy instead of replacing the shared row.
  const before = stored ?? found[0]
  requireStanding(before, request)
  requireSeen(before ?? {}, { ...fields, was })
  const row: RowValues = {
    ...(before ?? rowOf(columns, { [code]: asked } as Row<Table>)),
    ...valuesIn(columns, settable, fields),
    [owner]: tournament.ToId,
  }
  // The order matters: follow needs the row with the request's fields already in it, and its
  // values override them.
  const followed = { ...row, ...follow(row, { tournament, fields, stored }), ...stampOf(columns, row, tournament) }
  const written = await fitRows(db, table, [followed])
  await db.transaction(alignRows(table, keyOf(columns), stored ? [stored] : [], written))
}
