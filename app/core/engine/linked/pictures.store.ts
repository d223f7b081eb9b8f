import type { Database } from '../../db/database'
import { deleteRows, insertRow, type RowValues } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { notFound } from '../../errors'

// A linked computer fetches competitions without their pictures, which are many times as long. Those that others have
// changed follow one by one.

interface Pictures {
  table: string
  /** The column that says whose picture it is. */
  key: string
  /** Which of them are a competition's. */
  own: string
  /** What tells a picture from the one before: its length, and a part of what it is. */
  length: string
  part: string
}

/** The photos of archers by the ids of their entries, and the flags of clubs by their codes. */
const PICTURES = {
  photos: {
    table: 'Photos',
    key: 'PhEnId',
    own: 'PhEnId IN (SELECT EnId FROM Entries WHERE EnTournament = ?)',
    length: 'LENGTH(PhPhoto)',
    // All that a camera takes begins in the same way.
    part: 'HEX(SUBSTR(PhPhoto, 1001, 16))',
  },
  flags: {
    table: 'Flags',
    key: 'FlCode',
    own: 'FlTournament = ?',
    length: 'COALESCE(LENGTH(FlJPG), 0) + COALESCE(LENGTH(FlSVG), 0)',
    part: 'FlEntered',
  },
} satisfies Record<string, Pictures>

export type PictureKind = keyof typeof PICTURES

/** What tells each picture from the one before, by its key. */
export type PictureMarks = Readonly<Record<string, string>>

/** Of all pictures of a kind, or of one alone: to mark one, the database reads it whole. */
export async function markPictures(
  db: Database,
  kind: PictureKind,
  tournamentId: number,
  one?: string,
): Promise<PictureMarks> {
  const { table, key, own, length, part } = PICTURES[kind]
  const isOne = one !== undefined
  const rows = await db.query<{ name: string | number; length: number; part: string }>(
    `SELECT ${key} AS name, ${length} AS length, ${part} AS part FROM ${table} WHERE ${own}${isOne ? ` AND ${key} = ?` : ''}`,
    isOne ? [tournamentId, one] : [tournamentId],
  )
  return Object.fromEntries(rows.map(({ name, length, part }) => [name, `${length} ${part}`]))
}

export async function readPicture(db: Database, kind: PictureKind, tournamentId: number, one: string) {
  const { table, key, own } = PICTURES[kind]
  const [row] = await db.query<RowValues>(`SELECT * FROM ${table} WHERE ${own} AND ${key} = ?`, [tournamentId, one])
  if (!row) throw notFound('Picture not found')
  return row
}

/** Puts a picture in the place of the one that stands there, or none. */
export async function replacePicture(
  db: Database,
  kind: PictureKind,
  tournamentId: number,
  one: string,
  picture?: RowValues,
) {
  const isOfArcher = kind === 'photos'
  const archer = 'SELECT 1 FROM Entries WHERE EnId = ? AND EnTournament = ?'
  // Whoever has come to the web since may have the id of somebody else here.
  if (isOfArcher && !(await db.query(archer, [one, tournamentId])).length) return
  const { table } = PICTURES[kind]
  const place: RowValues = isOfArcher ? { PhEnId: Number(one) } : { FlTournament: tournamentId, FlCode: one }
  const rows = picture ? await fitRows(db, table, [{ ...picture, ...place }]) : []
  await db.transaction([deleteRows(table, place), ...rows.map((row) => insertRow(table, row))])
}
