import { poolTeamKey } from '../../core/engine/round-robin/fielded-teams'
import { applyOrder, snakeGroups } from '../../core/engine/round-robin/groups'
import { type MatchDay, type MatchDays, roundTimes, type Seeding } from '../../core/engine/round-robin/round-robin'
import type { PoolMatch, PoolMatches, PoolStandings } from '../../core/engine/round-robin/round-robin.reads'
import type { RoundRobinStore } from '../../core/engine/round-robin/round-robin.store'

type Answer<Name extends keyof RoundRobinStore> = Awaited<ReturnType<RoundRobinStore[Name]>>
export type PoolConfig = Answer<'getConfig'>
export type PoolTeams = Answer<'listTeams'>
export type PoolTeam = PoolTeams['teams'][number]

/** An event's set-up while the organiser works on it. Nothing of it is stored before the matches are made. */
export interface SetUp {
  legs: number
  /** As many as are wanted; few teams make fewer. */
  groups: number
  scoreMode: number
  arrows: number
  ends: number
  winPoints: number
  tiePoints: number
  seeding: Seeding
  /** The teams' keys as the organiser places them. */
  order: string[]
  /** Teams that do not play. */
  excluded: string[]
  /** The group, from 0, into which the organiser has moved a team. */
  moves: Record<string, number>
  schedule: MatchDays
  /** Whether something differs from what is stored. */
  isChanged: boolean
}

const MOST_FOR_ONE_GROUP = 8
const USUAL_GROUP = 6

const { compare } = new Intl.Collator('fr', { numeric: true })

/** The playing teams, the first seed first. */
export function orderedTeams(teams: readonly PoolTeam[], { seeding, order, excluded }: SetUp): PoolTeam[] {
  const ranked = ({ qualRank }: PoolTeam) => qualRank || Number.MAX_SAFE_INTEGER
  const seeded =
    seeding === 'manual'
      ? applyOrder(teams, order)
      : teams.toSorted((a, b) => ranked(a) - ranked(b) || compare(a.name, b.name))
  return seeded.filter(({ key }) => !excluded.includes(key))
}

/** The groups as they will be drawn, each with the keys of its teams. */
export function previewGroups(teams: readonly PoolTeam[], setUp: SetUp): string[][] {
  const keys = orderedTeams(teams, setUp).map(({ key }) => key)
  const count = Math.max(1, Math.min(setUp.groups, Math.floor(keys.length / 2)))
  const groups = snakeGroups(keys, count)
  for (const [key, target] of Object.entries(setUp.moves)) {
    if (target >= count || !keys.includes(key)) continue
    for (const group of groups) if (group.includes(key)) group.splice(group.indexOf(key), 1)
    groups[target]!.push(key)
  }
  return groups
}

/** All teams that can play: clubs may stand in the groups before they have registered an archer. */
export function withDrawn(found: PoolTeams, { groups }: PoolStandings): PoolTeams {
  const known = new Set(found.teams.map(({ teamId }) => teamId))
  const others = groups
    .flatMap(({ standings }) => standings)
    .filter(({ teamId }) => !known.has(teamId))
    .map(({ teamId, teamName, teamCode }) => ({
      key: poolTeamKey(teamId),
      teamId,
      subTeam: 0,
      code: teamCode,
      name: teamName || teamCode,
      archers: 0,
      missing: 0,
      qualScore: 0,
      qualRank: 0,
    }))
  return { ...found, teams: [...found.teams, ...others] }
}

export const roundsOf = ({ matches }: Pick<PoolMatches, 'matches'>) =>
  [...new Set(matches.map(({ round }) => round))].sort((a, b) => a - b)

/** The days on which rounds follow each other, from the times of the matches. */
function daysOf(planned: readonly PoolMatch[], length: number): MatchDay[] {
  const times = new Map(planned.map(({ round, date, time }) => [round, { date, time }]))
  const inOrder = [...times].sort(
    ([, one], [, other]) => one.date.localeCompare(other.date) || one.time.localeCompare(other.time),
  )
  const days: MatchDay[] = []
  for (const [round, start] of inOrder) {
    const last = days.at(-1)
    const next = last && roundTimes({ days: [{ ...last, rounds: [...last.rounds, round] }], length }).get(round)
    const isNext = next?.date === start.date && next.time.startsWith(start.time) && last!.rounds.at(-1)! < round
    if (isNext) last!.rounds.push(round)
    else days.push({ ...start, rounds: [round] })
  }
  return days
}

/** The match days as the matches have them, which other screens may have moved; before that, one day a leg. */
function scheduleOf(matches?: PoolMatches): MatchDays {
  const usual = { length: 30, firstTarget: 1, perMatch: 2 }
  if (!matches) return { ...usual, days: [] }
  const rounds = roundsOf(matches)
  const planned = matches.matches.filter(({ date }) => date)
  if (planned.length) {
    const length = planned.find(({ length }) => length)?.length ?? usual.length
    return { ...usual, ...matches.schedule, length, days: daysOf(planned, length) }
  }
  if (matches.schedule?.days.length) return matches.schedule
  const legs = matches.legs === 2 ? [1, 2] : [1]
  const legOf = (round: number) => (matches.legs === 2 && round > matches.roundsPerLeg ? 2 : 1)
  return {
    ...usual,
    days: legs.map((leg) => ({ date: '', time: '09:00', rounds: rounds.filter((round) => legOf(round) === leg) })),
  }
}

/** What the organiser begins with: what is stored, or what such an event usually has. */
export function newSetUp(
  config: PoolConfig,
  { teams, currentGroups, order, promoted }: PoolTeams,
  matches?: PoolMatches,
): SetUp {
  const usualGroups = teams.length > MOST_FOR_ONE_GROUP ? Math.ceil(teams.length / USUAL_GROUP) : 1
  const isRanked = teams.some(({ qualRank }) => qualRank > 0)
  const setUp: SetUp = {
    legs: config.legs,
    groups: config.configured ? config.groups : usualGroups,
    scoreMode: config.configured ? config.scoreMode : 1,
    arrows: config.arrows,
    ends: config.ends,
    winPoints: config.winPoints,
    tiePoints: config.tiePoints,
    seeding: config.configured || isRanked ? config.seeding : 'manual',
    order: order.length ? order : teams.map(({ key }) => key),
    excluded: [],
    moves: {},
    schedule: scheduleOf(matches),
    isChanged: false,
  }
  if (promoted.length) {
    const others = teams.map(({ key }) => key).filter((key) => !promoted.includes(key))
    return { ...setUp, groups: 1, seeding: 'manual', order: [...promoted, ...others], excluded: others }
  }
  if (!config.generated || !currentGroups.length) return setUp

  // Goes on from the groups that were drawn, whoever drew them.
  const drawn = new Set(currentGroups.flat())
  const resumed = {
    ...setUp,
    groups: currentGroups.length,
    order: [...drawn, ...setUp.order.filter((key) => !drawn.has(key))],
    excluded: teams.map(({ key }) => key).filter((key) => !drawn.has(key)),
  }
  const previewed = previewGroups(teams, resumed)
  const moves = currentGroups.flatMap((keys, group) =>
    keys.filter((key) => !previewed[group]?.includes(key)).map((key) => [key, group] as const),
  )
  return { ...resumed, moves: Object.fromEntries(moves) }
}

/** What is stored together with the draw. */
export const settingsOf = (teams: readonly PoolTeam[], setUp: SetUp) => {
  const { scoreMode, arrows, ends, legs, seeding, winPoints, tiePoints } = setUp
  const order = seeding === 'manual' ? orderedTeams(teams, setUp).map(({ key }) => key) : []
  const groups = previewGroups(teams, setUp).filter((keys) => keys.length).length
  return { groups, scoreMode, arrows, ends, legs, seeding, winPoints, tiePoints, order }
}
