import type { Database } from '../../db/database'
import { placeholders } from '../../db/statements'
import { recordOf } from '../../records'
import { archerName } from '../names'
import { splitArguments } from '../operations/arguments'
import type { Operation } from '../operations/declare'

const ARCHERS = ['QuId', 'EnId', 'enId', 'enIds', 'entryId', 'qualificationId', 'athlete']
const MOST_NAMED = 3

/** The archers whom a value names under their own fields. */
function archersIn(value: unknown, field = ''): number[] {
  if (typeof value === 'number') return ARCHERS.includes(field) ? [value] : []
  if (Array.isArray(value)) return value.flatMap((item) => archersIn(item, field))
  return Object.entries(recordOf(value)).flatMap(([name, item]) => (name === 'was' ? [] : archersIn(item, name)))
}

async function namesOf(db: Database, ids: readonly number[]) {
  const rows = await db.query<{ EnId: number; EnFirstName: string; EnName: string }>(
    `SELECT EnId, EnFirstName, EnName FROM Entries WHERE EnId IN (${placeholders(ids)})`,
    ids,
  )
  return ids.flatMap((id) => rows.filter(({ EnId }) => EnId === id).map(archerName))
}

/** Both archers, or teams, of a match. */
async function opponentsOf(db: Database, tournamentId: unknown, code: unknown, matchNo: number, isTeam: boolean) {
  const first = matchNo - (matchNo % 2)
  const params = [Number(tournamentId), String(code), first, first + 1]
  if (!isTeam) {
    const sql =
      'SELECT FinAthlete AS id FROM Finals WHERE FinTournament = ? AND FinEvent = ? AND FinMatchNo IN (?, ?) ORDER BY FinMatchNo'
    return namesOf(
      db,
      (await db.query<{ id: number }>(sql, params)).map(({ id }) => id),
    )
  }
  const teams = await db.query<{ name: string }>(
    `SELECT CoName AS name FROM TeamFinals JOIN Countries ON CoId = TfTeam
     WHERE TfTournament = ? AND TfEvent = ? AND TfMatchNo IN (?, ?) ORDER BY TfMatchNo`,
    params,
  )
  return teams.map(({ name }) => name.trim())
}

/** Whom or what a change is about, in the words of the competition. */
export async function labelChange(db: Database, operation: Operation, args: readonly unknown[]): Promise<string> {
  const { params, sent } = splitArguments(operation, args)
  const { tournamentId, code, event, matchNo } = params
  const isTeam = operation.path.includes('/team-brackets') || Number(params.team) > 0
  const archers = [...new Set(archersIn([params, sent]))]
  const named = matchNo
    ? await opponentsOf(db, tournamentId, code, Number(matchNo), isTeam)
    : await namesOf(db, archers.slice(0, MOST_NAMED))
  const further = archers.length > MOST_NAMED && !matchNo ? [`+${archers.length - MOST_NAMED}`] : []
  const others = [code ?? event, recordOf(sent).archerCode, recordOf(sent).eventCode].filter(
    (text) => typeof text === 'string',
  )
  return [...others.slice(0, 1), [...named, ...further].join(matchNo ? ' – ' : ', ')].filter(Boolean).join(' · ')
}
