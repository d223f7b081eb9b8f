import type { Database } from '../../db/database'
import type { PhotosRow } from '../../db/schema'
import { deleteRows, insertRow, type RowValues } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { notFound } from '../../errors'

// A linked computer fetches competitions without their photos, which are many times as long. Those that others have
// changed follow one by one.

const OWN = 'PhEnId IN (SELECT EnId FROM Entries WHERE EnTournament = ?)'

/** What tells the photo of each archer, by the id of his entry, from the one before. */
export type PhotoMarks = Readonly<Record<string, string>>

/** Of all archers, or of one alone: to mark a photo, the database reads it whole. */
export async function markPhotos(db: Database, tournamentId: number, enId?: number): Promise<PhotoMarks> {
  const isOne = enId !== undefined
  // All that a camera takes begins in the same way.
  const rows = await db.query<{ id: number; length: number; part: string }>(
    `SELECT PhEnId AS id, LENGTH(PhPhoto) AS length, HEX(SUBSTR(PhPhoto, 1001, 16)) AS part
     FROM Photos WHERE ${OWN}${isOne ? ' AND PhEnId = ?' : ''}`,
    isOne ? [tournamentId, enId] : [tournamentId],
  )
  return Object.fromEntries(rows.map(({ id, length, part }) => [id, `${length} ${part}`]))
}

export async function readPhoto(db: Database, tournamentId: number, enId: number): Promise<PhotosRow> {
  const [photo] = await db.query<PhotosRow>(`SELECT * FROM Photos WHERE ${OWN} AND PhEnId = ?`, [tournamentId, enId])
  if (!photo) throw notFound('Photo not found')
  return photo
}

/** Puts a photo in the place of the one that an archer has, or none. */
export async function replacePhoto(db: Database, tournamentId: number, enId: number, photo?: RowValues) {
  const archer = await db.query('SELECT 1 FROM Entries WHERE EnId = ? AND EnTournament = ?', [enId, tournamentId])
  // Whoever has come to the web since may have the id of somebody else here.
  if (!archer.length) return
  const rows = photo ? await fitRows(db, 'Photos', [{ ...photo, PhEnId: enId }]) : []
  await db.transaction([deleteRows('Photos', { PhEnId: enId }), ...rows.map((row) => insertRow('Photos', row))])
}
