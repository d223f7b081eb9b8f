/*
 * Makes the round robin tables for team events that are played as pools. Each pool is spread out
 * into its levels, each level into the pairings of its clubs, and the rows of five tables are
 * drawn from these two lists. The event rows must exist beforehand, since match mode, ends and
 * arrows are taken from them.
 */
import type { EventsRow } from '../core/db/schema'
import { circleGrid } from '../core/engine/round-robin/circle-grid'
import type { ExtraTables, RuleRow } from '../core/engine/rules/rule-set'
import type { SetDefinition } from './definition'
import { inOrder } from './row-order'

/** Ianseo's number for telling level clubs apart by the difference of their points. */
const BY_DIFFERENCE = 5

/**
 * Counts from 1, as levels and places do: 3 gives 1, 2, 3.
 */
const countTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

/** The clubs enter the first level by their places, and each further one by their ranks in the level before. */
const sourceOf = (item: number, level: number, firstPlace: number) =>
  level === 1
    ? { RrPartSourceLevel: 0, RrPartSourceGroup: 0, RrPartSourceRank: firstPlace - 1 + item }
    : { RrPartSourceLevel: level - 1, RrPartSourceGroup: 1, RrPartSourceRank: item }

/** The pools that a set's team events have, with every match that will be shot and nobody in them yet. */
export function poolsOf(
  { teams = [] }: SetDefinition,
  events: readonly RuleRow<EventsRow>[],
): Partial<ExtraTables> | undefined {
  // Teams without a pool drop out here. For one with a pool, `events` must hold a team event with
  // the same code, as its row is read further down.
  const unordered = teams.flatMap(({ code, pool }) => {
    const event = events.find(({ EvCode, EvTeamEvent }) => EvCode === code && EvTeamEvent === 1)!
    return pool ? countTo(pool.levels).map((level) => ({ event, code, level, ...pool })) : []
  })
  // A set without pools gets no tables at all, not empty ones.
  if (!unordered.length) return undefined

  const levels = inOrder(unordered, 'code', 'level')
  // Every level has the full grid again, so clubs that met in level 1 meet once more in level 2.
  const pairings = levels.flatMap(({ clubs, ...level }) => circleGrid(clubs).map((side) => ({ ...level, ...side })))
  // All rows use group 1, as a level has a single pool. With `firstPlace` 5 and four clubs, items
  // 1 to 4 of level 1 are filled from ranks 5 to 8, and item 1 of level 2 from rank 1 of level 1.
  // Matches keep the order of the pairings, while the grid rows are sorted by round and item.
  return {
    RoundRobinLevel: levels.map(({ event, code, level, clubs }) => ({
      RrLevTournament: '{ToId}',
      RrLevTeam: 1,
      RrLevEvent: code,
      RrLevLevel: level,
      RrLevMatchMode: event.EvMatchMode,
      RrLevName: `Phase ${level}`,
      RrLevGroups: 1,
      RrLevGroupArchers: clubs,
      RrLevArrows: event.EvFinArrows,
      RrLevEnds: event.EvFinEnds,
      RrLevTieAllowed: 1,
      RrLevWinPoints: 2,
      RrLevTiePoints: 1,
      RrLevTieBreakSystem: BY_DIFFERENCE,
    })),
    RoundRobinGroup: levels.map(({ code, level }) => ({
      RrGrTournament: '{ToId}',
      RrGrTeam: 1,
      RrGrEvent: code,
      RrGrLevel: level,
      RrGrGroup: 1,
      RrGrName: 'A',
      RrGrTargetArchers: 1,
    })),
    RoundRobinGrids: inOrder(pairings, 'code', 'level', 'round', 'item').map(
      ({ code, level, round, item, matchno }) => ({
        RrGridTournament: '{ToId}',
        RrGridTeam: 1,
        RrGridEvent: code,
        RrGridLevel: level,
        RrGridGroup: 1,
        RrGridRound: round,
        RrGridItem: item,
        RrGridMatchno: matchno,
      }),
    ),
    RoundRobinParticipants: levels.flatMap(({ code, level, clubs, firstPlace }) =>
      countTo(clubs).map((item) => ({
        RrPartTournament: '{ToId}',
        RrPartTeam: 1,
        RrPartEvent: code,
        RrPartLevel: level,
        RrPartGroup: 1,
        RrPartDestItem: item,
        ...sourceOf(item, level, firstPlace),
      })),
    ),
    RoundRobinMatches: pairings.map(({ code, level, round, matchno }) => ({
      RrMatchTournament: '{ToId}',
      RrMatchTeam: 1,
      RrMatchEvent: code,
      RrMatchLevel: level,
      RrMatchGroup: 1,
      RrMatchRound: round,
      RrMatchMatchNo: matchno,
    })),
  }
}
