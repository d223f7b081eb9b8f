import { inSlices } from '../../collections'
import type { Database, Statement } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { IskDataRow } from '../../db/schema'
import { placeholders, type RowValues, upsertRow } from '../../db/statements'

const KEY = [
  'IskDtTournament',
  'IskDtMatchNo',
  'IskDtEvent',
  'IskDtTeamInd',
  'IskDtType',
  'IskDtTargetNo',
  'IskDtDistance',
  'IskDtEndNo',
  'IskDtSession',
] as const

// Arrows may begin or end with a blank, which the name of a row would lose at its ends.
const NAMED = ['IskDtTournament', 'IskDtArrowstring', ...KEY.slice(1)] as const

/** Names an end as it was read: once its device has corrected it, be it by the case of a letter, it is another one. */
export const stagedName = (row: IskDataRow) => NAMED.map((column) => row[column]).join('/')

/** The ends of the qualification that devices have sent and nobody has taken over. */
export const readStaged = (db: Database, tournamentId: number) =>
  db
    .query<IskDataRow>(
      `SELECT * FROM IskData WHERE IskDtTournament = ? AND IskDtType = 'Q'
       ORDER BY IskDtSession, IskDtTargetNo, IskDtDistance, IskDtEndNo`,
      [tournamentId],
    )
    .catch(noneWhereMissing)

/** Lets an end wait among those that devices have sent. */
export const stageRow = (db: Database, row: IskDataRow) =>
  upsertRow(db.dialect, 'IskData', row as unknown as RowValues, KEY)

const DELETED_TOGETHER = 5000

export function deleteStaged(db: Database, tournamentId: number, names: readonly string[]): Statement[] {
  const name = `${db.dialect === 'mysql' ? 'BINARY ' : ''}CONCAT_WS('/', ${NAMED.join(', ')})`
  return inSlices(names, DELETED_TOGETHER).map((part) => ({
    sql: `DELETE FROM IskData
          WHERE IskDtTournament = ? AND IskDtType = 'Q' AND ${name} IN (${placeholders(part)})`,
    params: [tournamentId, ...part],
  }))
}
