/*
 * Turns a set and its categories into rows for events and for the classes that may enter them.
 * Individual and team events are first brought into one common shape, the contest, from which both
 * kinds of row are made. Races build contests of their own and share the class rows.
 */
import { groupBy } from '../core/collections'
import type { EventClassRow, EventsRow } from '../core/db/schema'
import { numQualifiedByPhase } from '../core/engine/finals/phases'
import { classificationEvents } from '../core/engine/rules/classification-events'
import { matchFormatColumns, TARGET_MATCHES } from '../core/engine/rules/match-formats'
import type { RuleRow } from '../core/engine/rules/rule-set'
import type { Category } from './categories'
import type { SetDefinition, TeamContest } from './definition'
import { MATCH_AGE } from './french'
import { SCORE_DECIDES } from './matches'
import { inOrder } from './row-order'

/**
 * An individual contest has a single group with all its categories; a team contest has one group
 * for each part of the team, and `each` archers come from every group.
 */
export interface Contest extends Pick<TeamContest, 'code' | 'name' | 'each' | 'start' | 'everyPlace' | 'pool'> {
  isTeam: boolean
  groups: Category[][]
}

/** What Ianseo calls an event that is played as a round robin. */
const ROUND_ROBIN = 5

function individualContests({ individual }: SetDefinition, categories: readonly Category[]): Contest[] {
  if (individual === undefined) return []
  // Categories with the same key share an event. Where `together` is the scratch group, U21 to S3
  // of bow BB all give `BBSCF` for women, so they become one event instead of four.
  const events = groupBy(categories, ({ bow, age, sex, round }) => bow.code + (round.together ?? age).code + sex.code)
  return [...events].map(([code, members]) => {
    const { bow, age, sex, round } = members[0]!
    // Empty names are dropped so that an event for all ages gets no double space.
    const name = [bow.name, (round.together ?? age).name, sex.name].filter(Boolean).join(' ')
    // Categories come youngest first, so the last member is the oldest, and its age decides for
    // the whole event. U13 counts from 11 and stays with the scores; U15 counts from 13 and gets
    // matches.
    const start = members.at(-1)!.age.from >= MATCH_AGE ? individual : SCORE_DECIDES
    return { code, name, isTeam: false, groups: [members], each: 1, start }
  })
}

const teamContests = ({ teams = [] }: SetDefinition, categories: readonly Category[]): Contest[] =>
  teams.map((team) => ({
    ...team,
    isTeam: true,
    groups: team.groups.map(({ bows, ages, sex }) =>
      categories.filter(
        (each) => bows.includes(each.bow.code) && ages.includes(each.age.code) && each.sex.code === sex,
      ),
    ),
  }))

/**
 * The first category of the first group speaks for the whole contest, so that group must not be
 * empty. Sets are played only if the rules have them and this bow doesn't add up its points.
 */
const matchColumns = ({ matches = TARGET_MATCHES }: SetDefinition, { groups, each }: Contest) => ({
  EvMatchMode: Number(matches.sets && !groups[0]![0]!.bow.addsUp),
  ...matchFormatColumns(matches, each * groups.length),
})

function eventRow(set: SetDefinition, contest: Contest) {
  const { code, name, isTeam, groups, each, start, pool } = contest
  // Distance and face are those of the first stage, and of its faces the first, which is the usual
  // one.
  const { metres, faces } = groups[0]![0]!.round.stages[0]!
  return {
    EvCode: code,
    EvTeamEvent: Number(isTeam),
    EvTournament: '{ToId}',
    EvEventName: name,
    EvProgr: 0,
    EvFinalFirstPhase: start,
    EvNumQualified: pool?.clubs ?? numQualifiedByPhase(start),
    EvElimType: pool ? ROUND_ROBIN : 0,
    EvWinnerFinalRank: pool?.firstPlace ?? 1,
    EvFinalTargetType: faces[0]!.target,
    EvTargetSize: faces[0]!.diameter,
    EvDistance: String(metres ?? ''),
    EvGolds: set.golds[0],
    EvGoldsChars: set.golds[1],
    EvXNine: set.xNines[0],
    EvXNineChars: set.xNines[1],
    EvMixedTeam: Number(isTeam && each === 1 && groups.length === 2),
    EvMaxTeamPerson: each * groups.length,
    ...matchColumns(set, contest),
  } satisfies RuleRow<EventsRow>
}

/**
 * Individual events carry 0 in `EcTeamEvent`, while the groups of a team count from 1: a mixed
 * team has its women and men under 1 and 2 if its groups stand in that order.
 */
const eventClassRows = ({ code, isTeam, groups, each }: Contest): RuleRow<EventClassRow>[] =>
  groups.flatMap((members, index) =>
    members.map(({ bow, age, sex }) => ({
      EcCode: code,
      EcTeamEvent: isTeam ? index + 1 : 0,
      EcTournament: '{ToId}',
      EcClass: age.code + sex.code,
      EcDivision: bow.code,
      EcSubClass: '',
      EcNumber: each,
    })),
  )

/** Who takes part in the events. */
export const eventClassesOf = (contests: readonly Contest[]) =>
  inOrder(contests.flatMap(eventClassRows), 'EcTeamEvent', 'EcCode', 'EcNumber', 'EcDivision', 'EcClass')

/** An event for each category or group of them, then those for teams. */
export function eventsOf(set: SetDefinition, categories: readonly Category[]) {
  const individual = individualContests(set, categories)
  const team = teamContests(set, categories)
  const codes = team.map(({ code }) => code)
  // Numbering starts at 1 for individual events and again for team events. It is done after the
  // classification events are put in behind their main event, so that they take numbers too.
  const rows = [individual, team].flatMap((contests) =>
    contests
      .flatMap((contest) => {
        const main = eventRow(set, contest)
        return contest.everyPlace ? [main, ...classificationEvents(main, main.EvNumQualified, codes)] : [main]
      })
      .map((row, index) => ({ ...row, EvProgr: index + 1 })),
  )
  // Class rows come from the contests alone; classification events add none here.
  return { items: rows, classes: eventClassesOf([...individual, ...team]) }
}
