/*
 * Puts a change into one line of text: a code or name first, then the people it concerns.
 * labelChange splits the arguments and looks for a match number. With one, both sides are read
 * from the finals tables with their score; without one, archer ids are gathered from the arguments
 * and turned into names.
 */
import type { Database } from '../../db/database'
import { placeholders } from '../../db/statements'
import { recordOf } from '../../records'
import { archerName } from '../names'
import { splitArguments } from '../operations/arguments'
import type { Operation } from '../operations/declare'

/**
 * Ids under each of these fields are looked up as EnId, whatever the field is called.
 */
const ARCHERS = ['QuId', 'EnId', 'enId', 'enIds', 'entryId', 'qualificationId', 'athlete']
const MOST_NAMED = 3

/** The archers whom a value names under their own fields. */
function archersIn(value: unknown, field = ''): number[] {
  // Items of a list inherit its field name, so enIds: [4, 7] yields both, while a number under
  // another field is ignored.
  if (typeof value === 'number') return ARCHERS.includes(field) ? [value] : []
  if (Array.isArray(value)) return value.flatMap((item) => archersIn(item, field))
  // Ids that occur only in the former state under "was" are not named.
  return Object.entries(recordOf(value)).flatMap(([name, item]) => (name === 'was' ? [] : archersIn(item, name)))
}

async function namesOf(db: Database, ids: readonly number[]) {
  const rows = await db.query<{ EnId: number; EnFirstName: string; EnName: string }>(
    `SELECT EnId, EnFirstName, EnName FROM Entries WHERE EnId IN (${placeholders(ids)})`,
    ids,
  )
  // Keeps the order of the ids instead of the query's, and skips ids without an entry.
  return ids.flatMap((id) => rows.filter(({ EnId }) => EnId === id).map(archerName))
}

/** The archer whom the registration desk names by his licence, or by # and the id of an entry without one. */
async function idsOf(db: Database, tournamentId: unknown, person: unknown): Promise<number[]> {
  // "#12" gives 12 without a query. Any other text is compared with the trimmed, upper-case code,
  // so it has to arrive in that form. Of several entries with the same code, the lowest id wins.
  if (typeof person !== 'string') return []
  if (person.startsWith('#')) return [Number(person.slice(1))]
  const sql = 'SELECT EnId FROM Entries WHERE EnTournament = ? AND UPPER(TRIM(EnCode)) = ? ORDER BY EnId LIMIT 1'
  return (await db.query<{ EnId: number }>(sql, [Number(tournamentId), person])).map(({ EnId }) => EnId)
}

/** Both archers, or teams, of a match, with the score that stands here. */
async function describeMatch(db: Database, tournamentId: unknown, code: unknown, matchNo: number, isTeam: boolean) {
  // A match is an even number and the next one: 7 leads to 6 and 7.
  const first = matchNo - (matchNo % 2)
  const [table, prefix] = isTeam ? ['TeamFinals', 'Tf'] : ['Finals', 'Fin']
  const who = isTeam ? 'CoName AS club' : 'EnId, EnCode, EnFirstName, EnName'
  const people = isTeam ? 'Countries ON CoId = TfTeam' : 'Entries ON EnId = FinAthlete'
  const sides = await db.query<Parameters<typeof archerName>[0] & { club?: string; points: number; score: number }>(
    `SELECT ${who}, ${prefix}SetScore AS points, ${prefix}Score AS score FROM ${table} JOIN ${people}
     WHERE ${prefix}Tournament = ? AND ${prefix}Event = ? AND ${prefix}MatchNo IN (?, ?) ORDER BY ${prefix}MatchNo`,
    [Number(tournamentId), String(code), first, first + 1],
  )
  // As soon as one side has set points, both show points, so that the two numbers stay comparable.
  const scores = sides.map((side) => (sides.some(({ points }) => points) ? side.points : side.score))
  const names = sides.map((side) => side.club?.trim() ?? archerName(side)).join(' – ')
  return scores.some(Boolean) ? `${names} ${scores.join('–')}` : names
}

/** Whom or what a change is about, in the words of the competition. */
export async function labelChange(db: Database, operation: Operation, args: readonly unknown[]): Promise<string> {
  const { params, sent } = splitArguments(operation, args)
  const { archerCode, eventCode, name, key, was, pairBase, teamEvent, person, payment } = recordOf(sent)
  // Ceremonies are named by the code of their event, and what follows it.
  const others = [
    params.code,
    params.event,
    archerCode,
    eventCode,
    name,
    recordOf(was).name,
    recordOf(recordOf(payment).payer).label,
    String(key ?? '').split('|')[0],
  ]
  // The first text that is not empty wins, so the order of the list is the precedence.
  const what = others.find((text) => typeof text === 'string' && text)
  const matchNo = params.matchNo ?? pairBase
  // Compared with undefined because match number 0 is valid.
  if (matchNo !== undefined) {
    const isTeam = operation.path.includes('/team-brackets') || Number(teamEvent) === 1
    const tournamentId = params.tournamentId ?? recordOf(sent).tournamentId
    return [what, await describeMatch(db, tournamentId, what, Number(matchNo), isTeam)].filter(Boolean).join(' · ')
  }
  const atDesk = await idsOf(db, params.tournamentId, params.personKey ?? person)
  // Duplicates go before counting, or an archer named in two places would use up two of the three
  // names.
  const archers = [...new Set([...archersIn([params, sent]), ...atDesk])]
  const named = await namesOf(db, archers.slice(0, MOST_NAMED))
  // Five archers give three names and "+2".
  const further = archers.length > MOST_NAMED ? [`+${archers.length - MOST_NAMED}`] : []
  return [what, [...named, ...further].join(', ')].filter(Boolean).join(' · ')
}
