/*
 * Turns settings, a ranking and a draw into the rows of the pool tables. clearGroup, groupRows,
 * rankingRows and drawRows return statements for the caller to run, while saveSettings and
 * rankGroups run theirs in a transaction. drawRows inserts without deleting, so the rows of an
 * earlier draw have to go first, for which clearGroup has the statements. Stored rows are read
 * before the transaction starts, so nobody else may change the event's pools in between.
 */
import { groupBy } from '../../collections'
import type { Database, Statement } from '../../db/database'
import { rowOf } from '../../db/rows'
import {
  RoundRobinGrids,
  RoundRobinGroup,
  RoundRobinLevel,
  RoundRobinMatches,
  RoundRobinParticipants,
} from '../../db/schema/round-robin'
import { TeamComponent, Teams } from '../../db/schema/teams'
import { deleteRows, insertRows, updateRows } from '../../db/statements'
import { badRequest } from '../../errors'
import { circleGrid } from './circle-grid'
import type { FieldedTeam } from './fielded-teams'
import { groupName } from './groups'
import { rankGroup } from './match-result'
import { levelOf, MOST_GROUPS, type PoolSettings, ROUND_ROBIN } from './round-robin'
import {
  keysIn,
  keysOf,
  type MatchSideRow,
  type PoolEvent,
  poolParameters,
  readGroups,
  readLevel,
  readMatches,
  readOptions,
  readParticipants,
} from './round-robin.reads'

/** Deletes what belongs to one group of an event. */
export const clearGroup = (tournamentId: number, event: string, group: number) => [
  deleteRows('RoundRobinMatches', { ...keysOf('RrMatch', tournamentId, event), RrMatchGroup: group }),
  deleteRows('RoundRobinGrids', { ...keysOf('RrGrid', tournamentId, event), RrGridGroup: group }),
  deleteRows('RoundRobinParticipants', { ...keysOf('RrPart', tournamentId, event), RrPartGroup: group }),
]

/** Brings the groups to a number: those that are there keep their names, and surplus ones go with all that they hold. */
export async function groupRows(
  db: Database,
  tournamentId: number,
  event: string,
  count: number,
): Promise<Statement[]> {
  if (count > MOST_GROUPS) throw badRequest(`There is room for ${MOST_GROUPS} groups`)
  const stored = new Set((await readGroups(db, tournamentId, event)).map(({ RrGrGroup }) => RrGrGroup))
  const keys = keysOf('RrGr', tournamentId, event)
  // With groups 1, 2 and 5 stored and a count of 3, group 3 is inserted, 5 is deleted, and 1 and 2
  // are left alone.
  const missing = Array.from({ length: count }, (_, index) => index + 1).filter((group) => !stored.has(group))
  return [
    ...[...stored]
      .filter((group) => group > count)
      .flatMap((group) => [
        ...clearGroup(tournamentId, event, group),
        deleteRows('RoundRobinGroup', { ...keys, RrGrGroup: group }),
      ]),
    ...insertRows(
      'RoundRobinGroup',
      missing.map((group) =>
        rowOf(RoundRobinGroup, { ...keys, RrGrGroup: group, RrGrName: groupName(group), RrGrTargetArchers: 1 }),
      ),
    ),
  ]
}

/**
 * Stores the settings and makes the event a round robin. Level settings that are left out return
 * to their usual values, since levelOf sees nothing but what is given: without ends, a stored 6
 * becomes 4 again. Legs and seeding that are left out keep what is stored.
 */
export async function saveSettings(db: Database, tournamentId: number, event: PoolEvent, settings: PoolSettings) {
  const code = event.EvCode
  const { set } = poolParameters(db, tournamentId)
  const options = await readOptions(db, tournamentId, code)
  const keys = keysOf('RrLev', tournamentId, code)
  const level = { ...levelOf(settings), RrLevName: 'Round Robin', RrLevTieAllowed: 1, RrLevTieBreakSystem: 5 }
  const isNew = !(await readLevel(db, tournamentId, code))
  const { legs = options.legs, seeding = options.seeding, order } = settings
  const config = { legs: legs === 2 ? 2 : 1, seeding: seeding === 'manual' ? 'manual' : 'qualification' }
  // An order left out leaves the stored one alone; a list without a usable key hands set no value.
  const keysInOrder = order && keysIn(order)
  // groupRows is awaited while this list is built, so its refusal of too many groups comes before
  // the transaction starts and nothing is changed. The new config has only legs and seeding, hence
  // the stored schedule is added again.
  await db.transaction([
    updateRows('Events', { EvElimType: ROUND_ROBIN }, { EvTournament: tournamentId, EvCode: code, EvTeamEvent: 1 }),
    ...(isNew
      ? insertRows('RoundRobinLevel', [rowOf(RoundRobinLevel, { ...keys, ...level })])
      : [updateRows('RoundRobinLevel', { ...level, RrLevTieBreakSystem2: 0 }, keys)]),
    ...(await groupRows(db, tournamentId, code, level.RrLevGroups)),
    set(`Config-${code}`, { ...config, ...(options.schedule && { schedule: options.schedule }) }),
    ...(keysInOrder ? [set(`Order-${code}`, keysInOrder.length ? keysInOrder : undefined)] : []),
  ])
}

/** The ranking of the teams that the groups were drawn from. That of the event's own bracket stands beside it. */
export function rankingRows(
  tournamentId: number,
  event: string,
  teams: readonly FieldedTeam[],
  now: string,
): Statement[] {
  const team = { TeEvent: event, TeTournament: tournamentId, TeFinEvent: 0 }
  const component = { TcEvent: event, TcTournament: tournamentId, TcFinEvent: 0 }
  // The deletes stand first: after the inserts they would match the new rows too and remove them.
  return [
    deleteRows('Teams', team),
    deleteRows('TeamComponent', component),
    ...insertRows(
      'Teams',
      teams.map(({ clubId, score, gold, xnine, rank }) =>
        rowOf(Teams, {
          ...team,
          TeCoId: clubId,
          TeScore: score,
          TeGold: gold,
          TeXnine: xnine,
          TeRank: rank,
          TeTimeStamp: now,
          TeIsValidTeam: 1,
        }),
      ),
    ),
    ...insertRows(
      'TeamComponent',
      teams.flatMap(({ clubId, roster }) =>
        roster.map(({ EnId }, index) =>
          rowOf(TeamComponent, { ...component, TcCoId: clubId, TcId: EnId, TcOrder: index + 1 }),
        ),
      ),
    ),
  ]
}

/**
 * Positions have meaning here: the first list becomes group 1, and its first club item 1 of the
 * grid. At least one group is needed, as the largest one sets the size of the grid.
 */
export interface DrawnGroups {
  /** The clubs of each group in the order of their seeds. */
  groups: { clubId: number; seed: number }[][]
  legs: number
  winPoints: number
  now: string
  /** The matches before, whose rounds keep their times. */
  former: readonly MatchSideRow[]
}

/** The members, the grid and the matches of all groups; who meets nobody has won already. */
export function drawRows(
  tournamentId: number,
  event: string,
  { groups, legs, winPoints, now, former }: DrawnGroups,
): Statement[] {
  // One grid serves all groups, so their rounds run in step. With groups of 3 and 4 teams, item 4
  // of the smaller has no club, and whoever meets it has a bye.
  const size = Math.max(...groups.map((teams) => teams.length))
  const grid = circleGrid(size, legs)
  // Several rows share a round, and the last one sets its times. A round that was not there before
  // gets none of these columns.
  const times = new Map(
    former.map(({ RrMatchRound, RrMatchScheduledDate, RrMatchScheduledTime, RrMatchScheduledLength }) => [
      RrMatchRound,
      { RrMatchScheduledDate, RrMatchScheduledTime, RrMatchScheduledLength },
    ]),
  )
  const numbered = groups.map((teams, index) => ({ teams, group: index + 1 }))
  const clubAt = (teams: DrawnGroups['groups'][number], item: number) => teams[item - 1]?.clubId ?? 0
  // Settles one side from the two club ids. Club 7 against 0 gets the win and its points, the
  // empty side neither, and both are confirmed. Two clubs, or two empty places, leave the match
  // open.
  const decided = (own: number, other: number) =>
    Boolean(own) === Boolean(other)
      ? {}
      : { RrMatchWinLose: Number(own > 0), RrMatchRoundPoints: own ? winPoints : 0, RrMatchConfirmed: 1 }
  return [
    ...insertRows(
      'RoundRobinParticipants',
      numbered.flatMap(({ teams, group }) =>
        teams.map(({ clubId, seed }, index) =>
          rowOf(RoundRobinParticipants, {
            ...keysOf('RrPart', tournamentId, event),
            RrPartGroup: group,
            RrPartDestItem: index + 1,
            RrPartSourceRank: seed,
            RrPartParticipant: clubId,
            RrPartDateTime: now,
          }),
        ),
      ),
    ),
    ...insertRows(
      'RoundRobinGrids',
      numbered.flatMap(({ group }) =>
        grid.map(({ round, item, matchno }) =>
          rowOf(RoundRobinGrids, {
            ...keysOf('RrGrid', tournamentId, event),
            RrGridGroup: group,
            RrGridRound: round,
            RrGridItem: item,
            RrGridMatchno: matchno,
          }),
        ),
      ),
    ),
    ...insertRows(
      'RoundRobinMatches',
      numbered.flatMap(({ teams, group }) =>
        // Both sides of a match stand one behind the other.
        grid.map(({ round, item, matchno }, index) => {
          const own = clubAt(teams, item)
          // Flipping the lowest bit finds the partner: 0 and 1, 2 and 3, 4 and 5. This holds only
          // while each pair in the grid starts at an even index.
          const other = clubAt(teams, grid[index ^ 1]!.item)
          return rowOf(RoundRobinMatches, {
            ...keysOf('RrMatch', tournamentId, event),
            RrMatchGroup: group,
            RrMatchRound: round,
            RrMatchMatchNo: matchno,
            RrMatchAthlete: own,
            ...decided(own, other),
            ...times.get(round),
            RrMatchDateTime: now,
            RrMatchSyncro: now,
          })
        }),
      ),
    ),
  ]
}

/** Ranks the groups of an event by what is stored. */
export async function rankGroups(db: Database, tournamentId: number, event: string) {
  // Scores and tie decisions have to be stored before this call, as it sees only stored rows.
  const matches = groupBy(await readMatches(db, tournamentId, event), ({ RrMatchGroup }) => RrMatchGroup)
  const participants = groupBy(await readParticipants(db, tournamentId, event), ({ RrPartGroup }) => RrPartGroup)
  // The groups come from the participants, so one without matches is ranked as well. The
  // participant is taken out of the standing because it picks the row to update.
  const statements = [...participants].flatMap(([group, teams]) =>
    rankGroup(matches.get(group) ?? [], teams).map(({ RrPartParticipant, ...standing }) =>
      updateRows('RoundRobinParticipants', standing, {
        ...keysOf('RrPart', tournamentId, event),
        RrPartGroup: group,
        RrPartParticipant,
      }),
    ),
  )
  await db.transaction(statements)
}
