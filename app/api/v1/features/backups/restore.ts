import Sqlite from 'better-sqlite3'
import type { Database } from '../../../../core/db/database'
import { createSqliteDatabase } from '../../../../core/db/drivers/sqlite'
import { noneWhereMissing } from '../../../../core/db/missing'
import type { RowValues } from '../../../../core/db/statements'
import { rankingLock } from '../../../../core/engine/ranking/qualification-ranking.store'
import { CODES_LOCK, codeOf, holderOf } from '../../../../core/engine/tournaments/tournament-code'
import {
  addMissingRows,
  readTournamentState,
  restoreTournamentState,
} from '../../../../core/engine/tournaments/tournament-state'
import { SHARED } from './copied-rows'

/**
 * Takes every competition of a mirror back to its state there, all or none, and answers their ids. `beforehand` gets those
 * of them that stand now, when nobody else can change them any more.
 */
export async function restoreMirror(
  db: Database,
  file: string,
  beforehand: (db: Database, standing: readonly number[]) => Promise<unknown>,
) {
  const handle = new Sqlite(file, { fileMustExist: true })
  const mirror = createSqliteDatabase(() => handle)
  try {
    const copied = await mirror.query<{ ToId: string; ToCode: string }>('SELECT ToId, ToCode FROM Tournament')
    const holders = await Promise.all(copied.map(({ ToCode }) => holderOf(db, codeOf(ToCode))))
    const standing = holders.filter((id) => id !== undefined).sort((a, b) => a - b)
    const locks = [CODES_LOCK, ...standing.map(rankingLock)]
    return await db.exclusive(
      async (db) => {
        await beforehand(db, standing)
        const ids: number[] = []
        for (const { ToId } of copied) {
          ids.push(await restoreTournamentState(db, await readTournamentState(mirror, Number(ToId))))
        }
        for (const [table, sql] of Object.entries({ ...SHARED, LookUpEntries: 'SELECT * FROM LookUpEntries' })) {
          await addMissingRows(db, table, await mirror.query<RowValues>(sql).catch(noneWhereMissing))
        }
        return ids
      },
      ...locks,
    )
  } finally {
    handle.close()
  }
}
