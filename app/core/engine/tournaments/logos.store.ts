/*
 * Reads, replaces and clears the images that a competition's row in `Tournament` holds, one column
 * for each slot. A slot's name is turned into its column first, and uploads and deletions share
 * one `write`, which also finds out whether the competition exists.
 */
import type { Database } from '../../db/database'
import { updateRows } from '../../db/statements'
import { badRequest, codedError, notFound } from '../../errors'
import type { FileContent } from '../../files'
import { ianseoImageBytes, imageMime } from '../images'

/** Where a competition's logos stand on its documents: left, right and at the bottom. */
const COLUMNS = { L: 'ToImgL', R: 'ToImgR', B: 'ToImgB' } as const
export type LogoSlot = keyof typeof COLUMNS

export const TOURNAMENT_LOGO_MAX_BYTES = 300 * 1024

/**
 * The result goes into the SQL text itself, where no parameter can stand for a column, so nothing
 * but a name from COLUMNS may leave here. Case does not matter: `l` gives `ToImgL`.
 */
function columnOf(slot: string) {
  const name = slot.toUpperCase()
  if (!Object.hasOwn(COLUMNS, name)) throw badRequest('tournaments.branding.invalidSlot')
  return COLUMNS[name as LogoSlot]
}

const unsupported = () => codedError('UNSUPPORTED_FILE', 'tournaments.branding.unsupportedFile', { status: 400 })

const isNamedAsImage = ({ name, type }: FileContent) => /jpe?g|png/i.test(type) || /\.(?:jpe?g|png)$/i.test(name)

/** The logos of a competition, which Ianseo shows too. */
export function createLogosStore(db: Database) {
  async function write(tournamentId: number, slot: string, bytes: Uint8Array) {
    const { sql, params } = updateRows('Tournament', { [columnOf(slot)]: bytes }, { ToId: tournamentId })
    const { changes } = await db.execute(sql, params)
    // MariaDB counts no row that already holds the same image.
    const [found] = changes ? [1] : await db.query('SELECT 1 FROM Tournament WHERE ToId = ?', [tournamentId])
    // Zero changes alone prove nothing, so this is thrown only once the query has found no such
    // competition either.
    if (!found) throw notFound('Tournament not found')
  }

  return {
    async getTournamentLogo(tournamentId: number, slot: string): Promise<FileContent | undefined> {
      const [row] = await db.query<{ image: Uint8Array | string }>(
        `SELECT ${columnOf(slot)} AS image FROM Tournament WHERE ToId = ?`,
        [tournamentId],
      )
      const bytes = ianseoImageBytes(row?.image ?? null)
      return bytes && { name: `logo-${slot}`, type: imageMime(bytes)!, bytes }
    },

    async uploadTournamentLogo(tournamentId: number, slot: string, { file }: { file: FileContent }) {
      // A file of exactly 307,200 bytes still passes.
      if (file.bytes.length > TOURNAMENT_LOGO_MAX_BYTES) {
        throw codedError('FILE_TOO_LARGE', 'tournaments.branding.fileTooLarge', { status: 400 })
      }
      // The name or the declared type must speak of JPEG or PNG, and the bytes themselves must be
      // recognised as well.
      if (!isNamedAsImage(file) || !imageMime(file.bytes)) throw unsupported()
      await write(tournamentId, slot, file.bytes)
      return { ok: true, slot: slot.toUpperCase() }
    },

    async deleteTournamentLogo(tournamentId: number, slot: string) {
      await write(tournamentId, slot, new Uint8Array())
      return { ok: true }
    },
  }
}
