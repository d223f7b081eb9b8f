/*
 * Reads the matches of archers and of teams from their two tables and brings them into one shape.
 * `readDuels` and `readDuel` both get their rows from `readSides`, one for each side;
 * `buildMatchDuels` then groups the rows in pairs, has `matchDuelItem` make a match of each pair
 * and sorts the result. `teamEvent`, 0 or 1, goes along all the way: it picks the table with its
 * column prefix and decides how a side is named. `filterDuels` works on finished matches and needs
 * no database.
 */
import { compareCodes, groupBy, sum } from '../../collections'
import { dayOf } from '../../days'
import type { Database, SqlValue } from '../../db/database'
import { folded } from '../../db/folded'
import { type MatchFormatColumns, phaseOf } from '../finals/bracket'
import { arrowsParams } from '../finals/match'
import { listedName, storedName } from '../names'
import { teamKey } from '../ranking/team-key'
import { isSameCode } from '../rules/codes'

/** One side of a match as its table holds it, under the same names for archers and teams. */
interface SideRow extends MatchFormatColumns {
  eventCode: string
  matchNo: number
  participantId: number
  /**
   * Null for a team, and for an archer who has no row in `Entries`.
   */
  familyName: string | null
  givenName: string | null
  club: string | null
  clubCode: string | null
  subTeam: number
  ownTarget: string
  /**
   * Null where `FinSchedule` has no row for this side; `matchSide` then takes `ownTarget`.
   */
  scheduledTarget: string | null
  letter: string | null
  date: string | null
  time: string | null
  score: number
  setScore: number
  setPoints: string
  setPointsByEnd: string
  arrowString: string
  tie: number
  winLose: number
  irmType: number
  confirmed: number
  signed: number
  gridPhase: number | null
  eventName: string | null
  matchMode: number | null
  expectedEnds: number | null
  arrowsPerEnd: number | null
  firstPhase: number | null
}

/**
 * Indexed by `teamEvent`, so archers have to stay at 0 and teams at 1. Both `names` end in the
 * same aliases, which lets one row type serve both tables. The texts become part of the SQL as
 * they stand, so only constants belong here.
 */
const KINDS = [
  {
    table: 'Finals',
    prefix: 'Fin',
    type: 'individual-match',
    participant: 'FinAthlete',
    names: 'EnFirstName AS familyName, EnName AS givenName, CoName AS club, CoCode AS clubCode, 0 AS subTeam',
    joins: 'LEFT JOIN Entries ON EnId = FinAthlete LEFT JOIN Countries ON CoId = EnCountry',
  },
  {
    table: 'TeamFinals',
    prefix: 'Tf',
    type: 'team-match',
    participant: 'TfTeam',
    names: 'NULL AS familyName, NULL AS givenName, CoName AS club, CoCode AS clubCode, TfSubTeam AS subTeam',
    joins: 'LEFT JOIN Countries ON CoId = TfTeam',
  },
] as const

/**
 * Both tables have these behind their own prefix: `SetScore` is `FinSetScore` in one and
 * `TfSetScore` in the other, and `readSides` calls either `setScore`. A name added here needs a
 * field of that spelling in `SideRow`.
 */
const COLUMNS = [
  'Score',
  'SetScore',
  'SetPoints',
  'SetPointsByEnd',
  'Tie',
  'WinLose',
  'IrmType',
  'Confirmed',
  'Signed',
] as const

/** The even match number of a duel, whose other side has the next one. */
export const matchPairBase = (matchNo: number) => matchNo - (matchNo % 2)

interface Pair {
  eventCode: string
  /**
   * Has to come from `matchPairBase`: match number 7 gives 6, and the query asks for 6 and 7.
   * Given 7 itself, it would ask for 7 and 8, which belong to two different matches.
   */
  pairBase: number
}

/** The sides of all matches in which somebody stands, or both of one match, whoever stands there. */
function readSides(db: Database, tournamentId: number, teamEvent: 0 | 1, pair?: Pair): Promise<SideRow[]> {
  const { table, prefix, participant, names, joins } = KINDS[teamEvent]
  const columns = COLUMNS.map((column) => `${prefix}${column} AS ${column[0]!.toLowerCase()}${column.slice(1)}`)
  // Bound by position, in the order of the question marks: the joins of `FinSchedule` and `Events`
  // come first, then the competition, then the pair's event and its two numbers.
  const params: SqlValue[] = [teamEvent, teamEvent, tournamentId]
  if (pair) params.push(pair.eventCode, pair.pairBase, pair.pairBase + 1)
  // The left joins keep a side that has no schedule, event or grid yet, with nulls in those
  // columns. Some event columns come twice: `matchSide` reads the alias, while `arrowsParams` gets
  // the whole row. Without a pair, sides with participant 0 stay out, so a match may arrive with a
  // single row.
  return db.query<SideRow>(
    `SELECT ${prefix}Event AS eventCode, ${prefix}MatchNo AS matchNo, ${participant} AS participantId, ${names},
       ${prefix}Target AS ownTarget, ${prefix}Arrowstring AS arrowString, ${columns.join(', ')},
       FSTarget AS scheduledTarget, FSLetter AS letter, FSScheduledDate AS date, FSScheduledTime AS time,
       GrPhase AS gridPhase, EvEventName AS eventName, EvMatchMode AS matchMode, EvFinEnds AS expectedEnds,
       EvFinArrows AS arrowsPerEnd, EvFinalFirstPhase AS firstPhase, EvMatchMode, EvMatchArrowsNo, EvElimEnds, EvElimArrows,
       EvElimSO, EvFinEnds, EvFinArrows, EvFinSO
     FROM ${table} ${joins}
       LEFT JOIN FinSchedule ON FSTournament = ${prefix}Tournament AND FSTeamEvent = ? AND FSEvent = ${prefix}Event
         AND FSMatchNo = ${prefix}MatchNo
       LEFT JOIN Events ON EvTournament = ${prefix}Tournament AND EvTeamEvent = ? AND EvCode = ${prefix}Event
       LEFT JOIN Grids ON GrMatchNo = ${prefix}MatchNo
     WHERE ${prefix}Tournament = ? AND
       ${pair ? `${prefix}Event = ? AND ${prefix}MatchNo IN (?, ?)` : `${participant} <> 0`}
     ORDER BY ${prefix}Event, ${prefix}MatchNo`,
    params,
  )
}

/**
 * An archer without a stored name shows as `#57`. A team goes by its club, then the club's code,
 * then `Team 57`, and a sub-team other than 0 is added: `Lyon 2`. An empty side, which `readDuel`
 * may bring, ends as `#0`.
 */
function sideLabel({ familyName, givenName, club, clubCode, subTeam, participantId }: SideRow, teamEvent: 0 | 1) {
  if (!teamEvent) return storedName(familyName, givenName) || `#${participantId}`
  const name = club || clubCode || (participantId ? `Team ${participantId}` : '')
  return [name || `#${participantId}`, subTeam || ''].filter(Boolean).join(' ')
}

/** As screens write it; a team is called the same everywhere. */
const listedNameOf = (row: SideRow, teamEvent: 0 | 1) =>
  (!teamEvent && listedName(row.familyName, row.givenName)) || sideLabel(row, teamEvent)

function matchSide(row: SideRow, teamEvent: 0 | 1) {
  const target = (row.scheduledTarget || row.ownTarget || '').trim()
  // Ianseo keeps the target before its letter, too: "0012B".
  const targetLetter = (row.letter ?? '').trim().replace(/^\d+/, '')
  // Zeros go only where another digit follows, so `0012` becomes `12` and `000` keeps one `0`.
  // With the stored letter `0012B`, cut to `B` above, the label reads `12B`.
  const number = target.replace(/^0+(?=\d)/, '')
  return {
    matchNo: row.matchNo,
    participantId: row.participantId,
    label: sideLabel(row, teamEvent),
    /** As brackets name him, or the team. */
    athlete: teamEvent ? teamKey(row.participantId, row.subTeam) : row.participantId,
    listedName: listedNameOf(row, teamEvent),
    target,
    targetLetter,
    targetLabel: number + targetLetter,
    score: row.score,
    setScore: row.setScore,
    setPoints: row.setPoints,
    setPointsByEnd: row.setPointsByEnd,
    arrowString: row.arrowString,
    tie: row.tie,
    winLose: row.winLose,
    irmType: row.irmType,
    confirmed: row.confirmed,
    signed: row.signed,
    scheduledAt: [dayOf(row.date ?? ''), row.time].filter(Boolean).join(' '),
    gridPhase: row.gridPhase ?? 0,
    eventName: row.eventName ?? '',
    matchMode: row.matchMode ?? 1,
    expectedEnds: row.expectedEnds ?? 0,
    arrowsPerEnd: row.arrowsPerEnd ?? 0,
    firstPhase: row.firstPhase ?? 0,
  }
}
export type DuelSide = ReturnType<typeof matchSide>

type DuelStatus = 'empty' | 'confirmed' | 'completed' | 'in_progress' | 'pending'

/**
 * The first rule that holds decides, so a match with a winner still reads `confirmed` once its
 * sides have confirmed.
 */
export function duelStatus(
  sides: readonly Pick<DuelSide, 'confirmed' | 'signed' | 'winLose' | 'score' | 'setScore' | 'arrowString'>[],
): DuelStatus {
  // Has to come first: `every` holds for an empty list, which would otherwise count as confirmed.
  if (!sides.length) return 'empty'
  // All sides confirmed, or all signed: one confirmed beside one that is only signed does not do.
  if (sides.every(({ confirmed }) => confirmed) || sides.every(({ signed }) => signed)) return 'confirmed'
  if (sides.some(({ winLose }) => winLose)) return 'completed'
  // Arrows that were all misses leave both scores at 0, so the arrow string counts as well.
  const isShot = ({ score, setScore, arrowString }: (typeof sides)[number]) =>
    score > 0 || setScore > 0 || arrowString.trim() !== ''
  return sides.some(isShot) ? 'in_progress' : 'pending'
}

function matchDuelItem(rows: readonly SideRow[], teamEvent: 0 | 1) {
  // Needs at least one row. Where only side 7 is known, `pairBase` is still 6, so the id does not
  // depend on which sides are there.
  const { eventCode, matchNo } = rows[0]!
  const { table, type } = KINDS[teamEvent]
  const sides = rows.map((row) => matchSide(row, teamEvent))
  const pairBase = matchPairBase(matchNo)
  // Both sides belong to the same event, so the first one speaks for both. Target, time and phase
  // are looked up over all sides below, since each side has a schedule row of its own.
  const [{ eventName, matchMode, expectedEnds, arrowsPerEnd, firstPhase }] = sides as [DuelSide]
  // `12A` and `12B` give `12A / 12B`, a target that both share is named once, and empty labels
  // drop out.
  const target = [...new Set(sides.map(({ targetLabel }) => targetLabel))].filter(Boolean).join(' / ')
  const scheduledAt = sides.find((side) => side.scheduledAt)?.scheduledAt ?? ''
  const gridPhase = sides.find((side) => side.gridPhase)?.gridPhase ?? 0
  const participantLabels = sides.map(({ label }) => label)
  return {
    id: `${type}:${eventCode}:${pairBase}`,
    type,
    contextType: 'match' as const,
    table,
    teamEvent,
    eventCode,
    eventName,
    pairBase,
    matchNoA: pairBase,
    matchNoB: pairBase + 1,
    label: `${target && `Target ${target} - `}${eventCode || 'Event'} #${pairBase}/${pairBase + 1}`,
    detail: participantLabels.join(' vs ') || 'Match score',
    phase: gridPhase ? `Phase ${gridPhase}` : scheduledAt,
    scheduledAt,
    gridPhase,
    firstPhase,
    matchMode,
    expectedEnds,
    arrowsPerEnd,
    format: arrowsParams(rows[0]!, phaseOf(matchNo)),
    scoreField: matchMode ? ('setScore' as const) : ('score' as const),
    status: duelStatus(sides),
    target,
    participantLabels,
    sides,
    score: sum(sides.map(({ score }) => score)),
    setScore: sum(sides.map(({ setScore }) => setScore)),
  }
}

/** A match with both its sides, or with the one that is known. */
export type MatchDuel = ReturnType<typeof matchDuelItem>

/**
 * A match with a winner is no longer open, even while its confirmation is missing.
 */
export const isOpenDuel = ({ status }: Pick<MatchDuel, 'status'>) => status === 'pending' || status === 'in_progress'

function buildMatchDuels(rows: readonly SideRow[], teamEvent: 0 | 1): MatchDuel[] {
  // Numbers 6 and 7 of the event `RM` share the key `RM 6`. The event has to be part of it, as
  // match numbers repeat from one event to the next.
  const pairs = groupBy(rows, ({ eventCode, matchNo }) => `${eventCode} ${matchPairBase(matchNo)}`)
  return [...pairs.values()]
    .map((rows) => matchDuelItem(rows, teamEvent))
    .sort(
      (a, b) =>
        compareCodes(a.scheduledAt, b.scheduledAt) || compareCodes(a.eventCode, b.eventCode) || a.pairBase - b.pairBase,
    )
}

/** All matches in which somebody stands, those of archers first. */
export async function readDuels(db: Database, tournamentId: number): Promise<MatchDuel[]> {
  const [archers, teams] = await Promise.all([readSides(db, tournamentId, 0), readSides(db, tournamentId, 1)])
  // Each list is sorted by time on its own; the joined one is not.
  return [...buildMatchDuels(archers, 0), ...buildMatchDuels(teams, 1)]
}

export interface MatchFilters {
  /**
   * Either number of a pair finds the match; 0 or less filters nothing.
   */
  matchNo?: number
  teamEvent?: number
  eventCode?: string
  /** A target, with its letter or without. */
  targetNo?: string
  search?: string
}

/** One match, found by its own numbers. */
export async function readDuel(
  db: Database,
  tournamentId: number,
  filters: Required<Pick<MatchFilters, 'matchNo' | 'teamEvent' | 'eventCode'>>,
) {
  const { matchNo, teamEvent, eventCode } = filters
  // Anything but 1 means archers, as in `filterDuels`.
  const kind = teamEvent === 1 ? 1 : 0
  // Answers a list, which is empty where the match has no rows.
  return buildMatchDuels(await readSides(db, tournamentId, kind, { eventCode, pairBase: matchPairBase(matchNo) }), kind)
}

const digitsOf = (text: string) => text.replace(/\D/g, '')

/** The matches that all filters leave. */
export function filterDuels(duels: readonly MatchDuel[], filters: MatchFilters): MatchDuel[] {
  const { matchNo = 0, teamEvent, eventCode, targetNo = '', search = '' } = filters
  const [text, digits] = [folded(search), digitsOf(targetNo)]
  // Digits are compared as numbers, so `0012` finds `12A`. A filter without digits has to skip
  // this step: `Number('')` is 0 and would equal a side that has no target at all.
  const isOn = ({ target, targetLabel }: DuelSide) =>
    target === targetNo ||
    targetLabel === targetNo ||
    (digits !== '' && Number(digitsOf(targetLabel)) === Number(digits))
  return duels.filter(
    (duel) =>
      (!(matchNo > 0) || duel.pairBase === matchPairBase(matchNo)) &&
      (teamEvent === undefined || duel.teamEvent === (teamEvent === 1 ? 1 : 0)) &&
      (!eventCode || isSameCode(duel.eventCode, eventCode)) &&
      (!targetNo || duel.sides.some(isOn)) &&
      (!text ||
        [duel.eventCode, duel.eventName, ...duel.participantLabels].some((name) => folded(name).includes(text))),
  )
}
