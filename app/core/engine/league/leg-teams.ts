/*
 * Reads what the teams of one leg achieved and assigns them to the entries of the league's master.
 * readLegTeams combines stored team ranks, bracket matches and round-robin pools; the matches of
 * both kinds take the form of Side, so that resultsOf can add them up in one pass. matchLegTeams
 * works on that list without a database: it decides which team gets which entry, looks up the
 * points for its places and returns the others as unmatched. The two steps meet in the mapping
 * key, by which matches made by hand are found again, and in the category key.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { type Ranked, withPlaces } from '../finals/places'
import { losesRank } from '../ranking/irm'
import { readPools } from '../round-robin/pools'
import { descendantsOf } from '../rules/classification-events'
import {
  type CategoryGrids,
  type LeagueSettings,
  resolvePointsForRank,
  type TieBreakCriterion,
} from './league-settings'

/** What a club's team achieved in one leg. */
export interface LegTeam {
  /**
   * Competition, category, club id and sub-team, joined by colons. Stored mappings refer to it, so
   * another format would orphan them.
   */
  mappingKey: string
  coCode: string
  teamName: string
  categoryKey: string
  qualRank: number
  qualScore: number
  /**
   * 0 if the team lost its rank in the finals.
   */
  bracketRank: number
  /** Not all matches that decide its place are shot. */
  isProvisional: boolean
  /** By what may separate equal teams. */
  values: Record<TieBreakCriterion, number>
}

/**
 * Covers the whole code, so only these three-letter codes are turned round; "SHCL" or "X1" stays
 * as it is.
 */
const EVENT = /^(C[LO])([HF])$/
/** "CLH" and "HCL" are one category. */
export const categoryOfEvent = (code: string) => code.trim().toUpperCase().replace(EVENT, '$2$1')

/**
 * Tied to the end only, so a prefix is dropped: "SHCL" becomes "HCL". A key without such an ending
 * is its own core.
 */
const CATEGORY_CORE = /[HF]C[LO]$/
export const coreCategory = (categoryKey: string) => categoryKey.match(CATEGORY_CORE)?.[0] ?? categoryKey

interface StoredTeam extends Ranked {
  TeCoId: number
  TeSubTeam: number
  TeEvent: string
  TeScore: number
  CoCode: string
  CoName: string
  CoNameComplete: string
  EvFinalFirstPhase: number
  EvShootOff: number
}

interface Side {
  event: string
  club: number
  subTeam: number
  setScore: number
  won: number
  /** Both sides of a match have the same. */
  match: string
}

/**
 * The event is part of the key because a club may have teams in several events.
 */
const teamKeyOf = ({ club, subTeam, event }: Pick<Side, 'club' | 'subTeam' | 'event'>) => `${club}:${subTeam}:${event}`

/** What each team won and lost in its matches, those of the classification events among them. */
function resultsOf(sides: readonly Side[], mainOf: (event: string) => string) {
  // Match numbers repeat from event to event, so the event must be in the key.
  const matches = groupBy(sides, ({ event, match }) => `${event}/${match}`)
  const results = new Map<string, { points: number; difference: number; wins: number }>()
  // Sides without a club get no result of their own but remain in the groups, where the other side
  // still finds them as opponent. A side with no opponent at all counts it as 0. In a match of 6
  // to 2 the winner gets 6 points, a difference of 4 and one win.
  for (const side of sides.filter(({ club }) => club > 0)) {
    const other = matches.get(`${side.event}/${side.match}`)!.find((other) => other !== side)
    // Booked under the main event, so that a team's classification matches add to the same total.
    const team = teamKeyOf({ ...side, event: mainOf(side.event) })
    const before = results.get(team) ?? { points: 0, difference: 0, wins: 0 }
    results.set(team, {
      points: before.points + side.setScore,
      difference: before.difference + side.setScore - (other?.setScore ?? 0),
      wins: before.wins + Number(side.won === 1),
    })
  }
  return results
}

/** By the code of each event whose matches a team may shoot, that of the event in which it stands. */
async function readMainEvents(db: Database, tournamentId: number) {
  const events = await db.query<{ EvCode: string; EvCodeParent: string }>(
    'SELECT EvCode, EvCodeParent FROM Events WHERE EvTournament = ? AND EvTeamEvent = 1',
    [tournamentId],
  )
  // Events without a parent are the main ones. Each maps to itself and its descendants map to it,
  // which gives resultsOf one target per event.
  return new Map(
    events
      .filter(({ EvCodeParent }) => !EvCodeParent)
      .flatMap((main) => [main, ...descendantsOf(main, events)].map(({ EvCode }) => [EvCode, main.EvCode] as const)),
  )
}

/** The ranked teams of a leg's competition, the best first. In an event of one pool, that takes the bracket's place. */
export async function readLegTeams(db: Database, tournamentId: number): Promise<LegTeam[]> {
  // An empty parent code keeps out the rows of classification events; a team entered there as well
  // would otherwise appear twice.
  const stored = await db.query<StoredTeam>(
    `SELECT TeCoId, TeSubTeam, TeEvent, TeRank AS \`rank\`, TeScore, TeRankFinal AS finalRank, TeIrmType AS irm,
       TeIrmTypeFinal AS irmFinal, CoCode, CoName, CoNameComplete, EvFinalFirstPhase, EvShootOff
     FROM Teams
       JOIN Events ON EvCode = TeEvent AND EvTeamEvent = 1 AND EvTournament = TeTournament
       JOIN Countries ON CoId = TeCoId AND CoTournament = TeTournament
     WHERE TeTournament = ? AND TeFinEvent = 1 AND TeRank > 0 AND EvCodeParent = ''
     ORDER BY TeEvent, TeRank, TeCoId, TeSubTeam`,
    [tournamentId],
  )
  // Places are worked out within one event at a time, and teams left without a place are dropped.
  const teams = [...groupBy(stored, ({ TeEvent }) => TeEvent).values()]
    .flatMap((inEvent) => withPlaces(inEvent, inEvent[0]!.EvShootOff === 1))
    .filter(({ place }) => place)
  // Several pools give no single order of the whole event, so those events keep their bracket.
  const pools = new Map([...(await readPools(db, tournamentId))].filter(([, { count }]) => count === 1))
  // Both sides of a match get the even number of the pair: 6 and 7 become '6'.
  const matches = await db.query<Side>(
    `SELECT TfEvent AS event, TfTeam AS club, TfSubTeam AS subTeam, TfSetScore AS setScore, TfWinLose AS won,
       CAST(TfMatchNo - TfMatchNo % 2 AS CHAR) AS \`match\`
     FROM TeamFinals WHERE TfTournament = ?`,
    [tournamentId],
  )
  // The index of the match in its pool is enough, as resultsOf adds the event to it.
  const inPools = [...pools.values()].flatMap((pool) =>
    pool.matches.flatMap((sides, match) => sides.map((side): Side => ({ ...side, match: `pool ${match}` }))),
  )
  const mainEvents = await readMainEvents(db, tournamentId)
  // Bracket matches of an event decided by a pool are left out, so that only the pool's matches
  // count there.
  const results = resultsOf(
    [...matches.filter(({ event }) => !pools.has(event)), ...inPools],
    (event) => mainEvents.get(event) ?? event,
  )

  return teams.map((team) => {
    const { TeCoId, TeSubTeam, TeEvent, TeScore, place, finalRank, irmFinal, EvFinalFirstPhase } = team
    const categoryKey = categoryOfEvent(TeEvent)
    const pool = pools.get(TeEvent)
    // A final rank counts only where the event has a bracket. The bracket place below then comes
    // from the pool, else from this rank, else from the qualification, unless the team lost its
    // rank in the finals. 0 means "none" at each step, hence || and not ??.
    const inBracket = EvFinalFirstPhase ? finalRank : 0
    const result = results.get(teamKeyOf({ club: TeCoId, subTeam: TeSubTeam, event: TeEvent }))
    return {
      mappingKey: [tournamentId, categoryKey, TeCoId, TeSubTeam].join(':'),
      coCode: team.CoCode.trim().toUpperCase(),
      teamName: [team.CoNameComplete.trim() || team.CoName.trim(), TeSubTeam || ''].join(' ').trim(),
      categoryKey,
      qualRank: place,
      qualScore: TeScore,
      bracketRank: pool?.places.get(TeCoId) || inBracket || (losesRank(irmFinal) ? 0 : place),
      isProvisional: pool ? pool.isOpen : EvFinalFirstPhase > 0 && !finalRank && !irmFinal,
      values: {
        match_points_total: result?.points ?? 0,
        match_points_diff: result?.difference ?? 0,
        qualification_score_total: TeScore,
        match_wins_total: result?.wins ?? 0,
      },
    }
  })
}

interface MasterTeam {
  qualificationId: number
  categoryKey: string
  teamName: string
  coCode: string
}

/**
 * For categories without point settings: their teams are still matched.
 */
const NO_GRIDS: CategoryGrids = { qualificationPointsGrid: [], bracketPointsGrid: [] }

/**
 * Finds the master's entry for each team of a leg, and its points. An entry takes one team a leg: the one that somebody
 * has matched with it, else the best.
 */
export function matchLegTeams(
  legTeams: readonly LegTeam[],
  masterTeams: readonly MasterTeam[],
  { mappings, settings }: { mappings: Record<string, number>; settings: LeagueSettings },
) {
  const byId = new Map(masterTeams.map((team) => [team.qualificationId, team]))
  // Entries without a club code can be reached only by hand. If two entries share core category
  // and club, the later one replaces the earlier.
  const byClub = new Map(
    masterTeams
      .filter(({ coCode }) => coCode)
      .map((team) => [`${coreCategory(team.categoryKey)}|${team.coCode}`, team]),
  )
  // A missing mapping turns into NaN, which no entry has, and so falls through to the club, as
  // does a mapping to an entry that no longer exists.
  const matchOf = ({ mappingKey, categoryKey, coCode }: LegTeam) =>
    byId.get(Number(mappings[mappingKey])) ?? (coCode ? byClub.get(`${categoryKey}|${coCode}`) : undefined)

  const isByHand = ({ mappingKey }: LegTeam) => byId.has(Number(mappings[mappingKey]))
  const taken = new Map<number, LegTeam>()
  // Sorts a copy, because the results keep the order of legTeams. Teams matched by hand choose
  // first, then the better qualification rank; the loop gives an entry to whoever asks first.
  const inTurn = [...legTeams].sort((a, b) => Number(isByHand(b)) - Number(isByHand(a)) || a.qualRank - b.qualRank)
  for (const team of inTurn) {
    const match = matchOf(team)
    if (match && !taken.has(match.qualificationId)) taken.set(match.qualificationId, team)
  }
  // Compares the object itself: a team that found an entry but came too late is unmatched too.
  const isMatched = (team: LegTeam) => taken.get(matchOf(team)?.qualificationId ?? 0) === team

  const matched = legTeams.filter(isMatched).map((team) => {
    const master = matchOf(team)!
    // The grid is that of the master's category, such as SHCL, not the leg's HCL.
    const { qualificationPointsGrid, bracketPointsGrid } =
      settings.categoryPointSettings[master.categoryKey] ?? NO_GRIDS
    // The order of the criteria decides which value goes where. With match_wins_total first,
    // goldValue holds the wins; places without a criterion get 0.
    const [goldValue = 0, xnineValue = 0, tieBreaker3Value = 0] = settings.tieBreakCriteria.map(
      (criterion) => team.values[criterion],
    )
    const { mappingKey, coCode, qualRank, qualScore, bracketRank, isProvisional } = team
    return {
      qualificationId: master.qualificationId,
      teamName: master.teamName,
      legTeamName: team.teamName,
      categoryKey: master.categoryKey,
      mappingKey,
      coCode,
      qualRank,
      qualScore,
      bracketRank,
      isProvisional,
      qualPoints: resolvePointsForRank(qualificationPointsGrid, qualRank),
      bracketPoints: resolvePointsForRank(bracketPointsGrid, bracketRank),
      goldValue,
      xnineValue,
      tieBreaker3Value,
    }
  })
  // Most of the others are of categories that the league does not have.
  const known = new Set(masterTeams.map(({ categoryKey }) => coreCategory(categoryKey)))
  // Teams of the league's own categories come first in the list. The sort is stable, so within
  // both parts the order of legTeams remains.
  const isKnown = ({ categoryKey }: LegTeam) => known.has(categoryKey)
  const unmatched = legTeams
    .filter((team) => !isMatched(team))
    .sort((a, b) => Number(isKnown(b)) - Number(isKnown(a)))
    .map(({ teamName, coCode, categoryKey, qualRank, bracketRank, mappingKey }) => ({
      teamName,
      coCode,
      categoryKey,
      qualRank,
      bracketRank,
      mappingKey,
    }))
  return { matched, unmatched }
}
export type MatchedTeam = ReturnType<typeof matchLegTeams>['matched'][number]
