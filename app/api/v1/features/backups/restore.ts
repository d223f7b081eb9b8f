import Sqlite from 'better-sqlite3'
import type { Database } from '../../../../core/db/database'
import { createSqliteDatabase } from '../../../../core/db/drivers/sqlite'
import { noneWhereMissing } from '../../../../core/db/missing'
import type { RowValues } from '../../../../core/db/statements'
import { rankingLock } from '../../../../core/engine/ranking/qualification-ranking.store'
import { noteCodeChange } from '../../../../core/engine/tournaments/former-codes'
import { CODES_LOCK, codeOf, holderOf } from '../../../../core/engine/tournaments/tournament-code'
import {
  addMissingRows,
  readTournamentState,
  restoreTournamentState,
} from '../../../../core/engine/tournaments/tournament-state'
import { SHARED } from './copied-rows'
import { readPresentCodes } from './present-codes'

/**
 * Takes every competition of a mirror back to its state there, all or none, and answers their ids. Each keeps the code that
 * it has by now. `beforehand` gets those of them that stand, when nobody else can change them any more.
 */
export async function restoreMirror(
  db: Database,
  { file, lastCodeChange }: { file: string; lastCodeChange?: number },
  beforehand: (db: Database, standing: readonly number[]) => Promise<unknown>,
) {
  const handle = new Sqlite(file, { fileMustExist: true })
  const mirror = createSqliteDatabase(() => handle)
  try {
    const copied = await mirror.query<{ ToId: string; ToCode: string }>('SELECT ToId, ToCode FROM Tournament')
    const readPresent = async (db: Database) => {
      const presentOf = await readPresentCodes(db)
      return ({ ToCode }: (typeof copied)[number]) => presentOf({ tournamentCode: ToCode, lastCodeChange })
    }
    const presentOf = await readPresent(db)
    // Those that need a free code get theirs when all others are back.
    const isLost = (each: (typeof copied)[number]) => Number('lost' in presentOf(each))
    copied.sort((one, other) => isLost(one) - isLost(other))
    const holders = await Promise.all(copied.map((each) => holderOf(db, codeOf(presentOf(each).tournamentCode))))
    const standing = holders.filter((id) => id !== undefined).sort((a, b) => a - b)
    const locks = [CODES_LOCK, ...standing.map(rankingLock)]
    return await db.exclusive(
      async (db) => {
        await beforehand(db, standing)
        const ids: number[] = []
        for (const each of copied) {
          const { tournamentCode: code, lost } = (await readPresent(db))(each)
          if (lost) await noteCodeChange(db, { ...lost, to: code })
          ids.push(await restoreTournamentState(db, await readTournamentState(mirror, Number(each.ToId)), code))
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
