/*
 * Reads what a database holds about the match or race that a change concerns, as a subject with a
 * title, values and mostly a time stamp. matchOf and raceOf each give undefined for a change that
 * is not theirs. Matches of archers, teams and pools share one query, built from a table of names
 * and column prefixes; races choose between the table of laps and that of whole races.
 */
import { compareCodes } from '../../collections'
import type { Database } from '../../db/database'
import { matching, placeholders, type RowValues } from '../../db/statements'
import { irmMark } from '../ranking/irm'
import { LAP_COLUMNS, RACE_COLUMNS } from '../run-archery/race-columns'
import { entrantOf } from '../run-archery/race-rows'
import { formatTime } from '../run-archery/times'
import { archersNamed, teamNamed } from './named'
import type { Asked, Subject } from './subject'

// Matches of brackets and pools, and races, as changes are about them.

/** The tables of matches have the same columns behind a prefix, with the archer or the club in one of their own. */
const MATCHES = {
  archers: { table: 'Finals', prefix: 'Fin', side: 'FinAthlete', clock: 'server' },
  teams: { table: 'TeamFinals', prefix: 'Tf', side: 'TfTeam', clock: 'server' },
  pools: { table: 'RoundRobinMatches', prefix: 'RrMatch', side: 'RrMatchAthlete', clock: 'database' },
} as const

type MatchSide = Record<'side' | 'subTeam' | 'points' | 'score' | 'tie' | 'irm', number> & { time: string }

/** "6–2". A star stands beside whoever has won the shoot-off. */
function resultOf(sides: readonly MatchSide[]): string {
  // Without points, score or mark on either side there is no result, and matchOf then leaves out
  // the stamp.
  if (!sides.some(({ points, score, irm }) => points || score || irm)) return ''
  const isBySets = sides.some(({ points }) => points)
  // If both sides have a tie value, neither gets a star. Set points 6 and 5 with ties 1 and 0 give
  // "6*–5".
  const isLevel = sides.every(({ tie }) => tie)
  const texts = sides.map(({ points, score, tie, irm }) => {
    const mark = tie === 1 && !isLevel ? '*' : ''
    return irmMark(irm) || `${isBySets ? points : score}${mark}`
  })
  return texts.join('–')
}

/** The match of a bracket or of a pool, with who meets in it. */
export async function matchOf(db: Database, { path, tournamentId, params, sent }: Asked): Promise<Subject | undefined> {
  // Only pools send their sides as a list, and the match numbers are taken from it instead of
  // being worked out.
  const pool =
    path.includes('/round-robin/') && Array.isArray(sent.sides) ? (sent.sides as { matchNo: number }[]) : undefined
  const matchNo = Number(params.matchNo ?? sent.pairBase ?? pool?.[0]?.matchNo)
  // No number was found in the parameters, the pair or the pool, so this is no match.
  if (Number.isNaN(matchNo)) return
  const isTeam = path.includes('/team-brackets') || Number(sent.teamEvent) === 1
  const { table, prefix, side, clock } = MATCHES[pool ? 'pools' : isTeam ? 'teams' : 'archers']
  // Brackets pair an even number with the next one: 5 leads to 4 and 5.
  const first = matchNo - (matchNo % 2)
  const numbers = pool?.map((own) => own.matchNo) ?? [first, first + 1]
  const event = String(params.code ?? sent.eventCode)
  // The keys become column names in the condition, and the values are bound in the same order,
  // followed by the match numbers.
  const place: RowValues = {
    [`${prefix}Tournament`]: tournamentId,
    [`${prefix}Event`]: event,
    ...(pool && { RrMatchGroup: Number(sent.group), RrMatchRound: Number(sent.round) }),
  }
  const sides = await db.query<MatchSide>(
    `SELECT ${side} AS side, ${side === 'FinAthlete' ? 0 : `${prefix}SubTeam`} AS subTeam, ${prefix}SetScore AS points,
       ${prefix}Score AS score, ${prefix}Tie AS tie, ${prefix}IrmType AS irm, ${prefix}DateTime AS time
     FROM ${table} WHERE ${matching(place)} AND ${prefix}MatchNo IN (${placeholders(numbers)}) ORDER BY ${prefix}MatchNo`,
    [...Object.values(place), ...numbers],
  )
  const names: string[] = []
  // One after the other, so that the names stand in the order of the match numbers, as the results
  // do.
  for (const own of sides) {
    names.push(
      ...(side === 'FinAthlete' ? await archersNamed(db, [own.side]) : await teamNamed(db, own.side, own.subTeam)),
    )
  }
  const match = names.join(' – ')
  const result = resultOf(sides)
  // The swapped comparison sorts downwards, so the first is the later time of the two sides.
  const [time = ''] = sides.map((own) => own.time).toSorted((one, other) => compareCodes(other, one))
  // The draw has left its stamp there, too.
  const stamp = result ? { time, clock } : undefined
  return { who: [event, match].filter(Boolean).join(' · '), values: { match, result }, stamp }
}

/** Somebody's race, or one of its laps. */
export async function raceOf(db: Database, { path, tournamentId, params, sent }: Asked): Promise<Subject | undefined> {
  if (!path.includes('/run-archery/') || typeof params.key !== 'string') return
  const { entry, sub } = entrantOf(params.key)
  const [table, prefix, columns] = params.lap
    ? (['RunArchery', 'Ra', LAP_COLUMNS] as const)
    : (['RunArcheryRank', 'Rar', RACE_COLUMNS] as const)
  // A lap is part of the key only in the table of laps; the rest of the key differs just by its
  // prefix.
  const place: RowValues = {
    [`${prefix}Tournament`]: tournamentId,
    [`${prefix}Team`]: Number(params.team),
    [`${prefix}Event`]: String(params.event),
    [`${prefix}Phase`]: Number(params.phase),
    [`${prefix}Entry`]: entry,
    [`${prefix}SubTeam`]: sub,
    ...(params.lap ? { RaLap: Number(params.lap) } : {}),
  }
  const [row] = await db.query<RowValues>(`SELECT * FROM ${table} WHERE ${matching(place)}`, Object.values(place))
  // Above 0, the sub-team is passed on one higher, so 1 becomes 2, while 0 stays 0.
  const names = Number(params.team) ? await teamNamed(db, entry, sub && sub + 1) : await archersNamed(db, [entry])
  // Only columns whose fields were sent are shown, so the values cover what the change touches and
  // nothing else.
  const touched = Object.entries(columns).filter(([name]) => name in sent)
  // Columns with Time in their name are shown as formatted times, the others as stored.
  const written = (column: string) => (/Time/.test(column) ? formatTime(Number(row?.[column])) : row?.[column])
  return {
    who: [params.event, ...names].join(' · '),
    values: Object.fromEntries(touched.map(([, column]) => [column, written(column)])),
    stamp: { time: String(row?.[`${prefix}LastUpdate`] ?? ''), clock: 'server' },
  }
}
