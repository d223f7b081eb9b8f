import Sqlite from 'better-sqlite3'
import { unzipSync } from 'fflate'
import { createSqliteDatabase } from '../db/drivers/sqlite'
import { buildTournamentExport } from '../engine/tournament-files/tournament-export'
import type { KitTournament, TournamentFile } from '../engine/tournament-files/tournament-file'
import type { Unreadable } from './tournament-file'

const ARCHIVE = 'PK\x03\x04'
const DATABASE = 'SQLite format 3\0'
const beginsWith = (bytes: Uint8Array, mark: string) =>
  Buffer.from(bytes.subarray(0, mark.length)).equals(Buffer.from(mark))

/** Whether a file can be a recovery kit, or the database that its viewer gives out. */
export const isKit = (bytes: Uint8Array) => beginsWith(bytes, ARCHIVE) || beginsWith(bytes, DATABASE)

function databaseIn(bytes: Uint8Array, mostBytes: number): Uint8Array | undefined {
  if (beginsWith(bytes, DATABASE)) return bytes
  const name = 'database.sqlite'
  return unzipSync(bytes, { filter: (file) => file.name === name && file.originalSize <= mostBytes })[name]
}

const TOURNAMENTS = `
  SELECT ToId AS id, ToCode AS code, ToName AS name, ToWhenFrom AS startDate, ToWhenTo AS endDate
  FROM Tournament ORDER BY ToWhenFrom DESC, ToId DESC`

async function readDatabase(content: Buffer, asked?: number): Promise<TournamentFile | Unreadable> {
  const handle = new Sqlite(content)
  try {
    // A view or a virtual table would run whatever its maker wanted.
    if (handle.prepare("SELECT 1 FROM sqlite_schema WHERE type IN ('table', 'view') AND rootpage = 0").get()) {
      return 'noTournament'
    }
    const db = createSqliteDatabase(() => handle)
    const inKit = (await db.query<KitTournament>(TOURNAMENTS)).map((row) => ({ ...row, id: Number(row.id) }))
    const meant = asked ? inKit.find(({ id }) => id === asked) : inKit[0]
    if (!meant) return 'noTournament'
    const { Tournament, ...tables } = await buildTournamentExport(db, meant.id, { complete: true })
    return {
      tournament: Tournament,
      tables: Object.fromEntries(Object.entries(tables).map(([table, rows]) => [table, Object.values(rows)])),
      inKit,
    }
  } finally {
    handle.close()
  }
}

/** Reads one of the competitions in a recovery kit, the latest where none is named, as their files hold them. */
export async function readKitFile(
  bytes: Uint8Array,
  asked: number | undefined,
  mostBytes: number,
): Promise<TournamentFile | Unreadable> {
  try {
    const database = databaseIn(bytes, mostBytes)
    if (!database) return 'notCompressed'
    const content = Buffer.from(database)
    // It says here that a journal stands beside the file, without which SQLite opens none.
    content.fill(1, 18, 20)
    return await readDatabase(content, asked)
  } catch {
    return 'noTournament'
  }
}
