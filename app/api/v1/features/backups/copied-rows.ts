import type { Database } from '../../../../core/db/database'
import { noneWhereMissing } from '../../../../core/db/missing'
import type { RowValues } from '../../../../core/db/statements'
import { readTournamentState } from '../../../../core/engine/tournaments/tournament-state'
import { openMirror } from './mirror'

/** Rows that all competitions share, by table; those of the licence base are many, and read in pages. */
export const SHARED = {
  TargetFaces: 'SELECT * FROM TargetFaces WHERE TfTournament = 0',
  RecAreas: 'SELECT * FROM RecAreas',
}
const LICENCES = 'SELECT * FROM LookUpEntries ORDER BY LueCode, LueIocCode, LueDivision, LueClass LIMIT ? OFFSET ?'
const PAGE = 5000

interface Copied {
  /** 0 stands for all competitions, with the licence base. */
  tournamentId: number
  title: string
  /** Who replaces the rows next keeps others from changing them meanwhile. */
  holds?: boolean
}

async function competitionsIn(db: Database): Promise<number[]> {
  const rows = await db.query<{ ToId: number }>('SELECT ToId FROM Tournament ORDER BY ToId')
  return rows.map(({ ToId }) => Number(ToId))
}

/** Writes a competition, or all, as they are at one moment, into the files of a copy. */
export async function writeCopy(
  db: Database,
  { tournamentId, title, holds }: Copied,
  files: { sqlite: string; sql?: string },
) {
  const mirror = openMirror(files.sqlite, files.sql)
  try {
    mirror.title(title)
    await db.exclusive(async (db) => {
      for (const id of tournamentId ? [tournamentId] : await competitionsIn(db)) {
        for (const [table, rows] of Object.entries(await readTournamentState(db, id, { holds })))
          mirror.add(table, rows)
      }
      for (const [table, sql] of Object.entries(SHARED)) {
        mirror.add(table, await db.query<RowValues>(sql).catch(noneWhereMissing))
      }
      for (let offset = 0, isLast = tournamentId > 0; !isLast; offset += PAGE) {
        const rows = await db.query<RowValues>(LICENCES, [PAGE, offset]).catch(noneWhereMissing)
        mirror.add('LookUpEntries', rows)
        isLast = rows.length < PAGE
      }
    })
  } finally {
    mirror.close()
  }
}
