import { compareCodes, groupBy, sum } from '../../collections'
import { folded } from '../../db/folded'
import type { EventClassRow, EventsRow } from '../../db/schema'
import { categoryOf, lockedTotals, type RankingEntry, sumTotals, type Totals } from './ranking'
import { teamKey } from './team-key'

type TeamEvent = Pick<
  EventsRow,
  | 'EvPartialTeam'
  | 'EvMultiTeam'
  | 'EvMultiTeamNo'
  | 'EvMixedTeam'
  | 'EvTeamCreationMode'
  | 'EvRunning'
  | 'EvLockResults'
>
type TeamEventClass = Pick<EventClassRow, 'EcTeamEvent' | 'EcDivision' | 'EcClass' | 'EcSubClass' | 'EcNumber'>

/** An archer who may count for his club's team, in one of the event's groups of categories. */
interface Candidate extends Totals {
  id: number
  club: number
  subTeam: number
  group: number
  /** The score, or the average per arrow. */
  merit: number
}

export interface Team {
  TeCoId: number
  /** 0 for a club's only team. */
  TeSubTeam: number
  TeScore: number
  TeGold: number
  TeXnine: number
  TeHits: number
  /** The entries whose scores count, in their order. */
  components: number[]
}

/** The club for which an archer shoots in team events, 0 for none. */
export function teamCountry(
  entry: Pick<RankingEntry, 'EnCountry' | 'EnCountry2' | 'EnCountry3'>,
  creationMode: number,
): number {
  if (creationMode === 1) return entry.EnCountry
  if (creationMode === 2) return entry.EnCountry2
  if (creationMode === 3) return entry.EnCountry3
  return entry.EnCountry2 || entry.EnCountry
}

const byMerit = (a: Candidate, b: Candidate) => b.merit - a.merit || b.gold - a.gold || b.xnine - a.xnine || a.id - b.id

/** The event's groups of categories in order; a team counts as many archers of each as its first row says. */
const groupsOf = (eventClasses: readonly TeamEventClass[]) =>
  groupBy(
    eventClasses
      .filter((row) => row.EcTeamEvent)
      .toSorted(
        (a, b) =>
          a.EcTeamEvent - b.EcTeamEvent ||
          compareCodes(a.EcDivision, b.EcDivision) ||
          compareCodes(a.EcClass, b.EcClass),
      ),
    (row) => row.EcTeamEvent,
  )

const countedTotals = (entry: RankingEntry, { EvLockResults }: TeamEvent) =>
  lockedTotals(entry, { EvLockResults, EvQualBestOfDistances: 0 })

/** The event's candidates, best first within each club's sub-team and group; one may stand in two groups. */
function candidatesOf(
  event: TeamEvent,
  eventClasses: readonly TeamEventClass[],
  entries: readonly RankingEntry[],
): Candidate[] {
  const categories = groupBy(eventClasses, (row) => categoryOf(row.EcDivision, row.EcClass))
  const groupsOfEntry = (entry: RankingEntry) => {
    const rows = categories.get(categoryOf(entry.EnDivision, entry.EnClass)) ?? []
    const fitting = rows.filter(
      (row) => row.EcTeamEvent && (!row.EcSubClass || folded(row.EcSubClass) === folded(entry.EnSubClass)),
    )
    return new Set(fitting.map((row) => row.EcTeamEvent))
  }
  const takesPart = (entry: RankingEntry) =>
    entry.EnAthlete === 1 &&
    entry.EnStatus <= 1 &&
    entry.IrmShowRank === 1 &&
    (event.EvMixedTeam === 1 ? entry.EnTeamMixEvent : entry.EnTeamFEvent) === 1 &&
    (entry.QuScore > 0 || entry.QuHits > 0)

  const candidates = entries.filter(takesPart).flatMap((entry): Candidate[] => {
    const club = teamCountry(entry, event.EvTeamCreationMode)
    const { score, gold, xnine, hits } = countedTotals(entry, event)
    if (!club || (!score && !hits)) return []
    const merit = event.EvRunning !== 1 ? score : hits && score / hits
    const { EnId: id, EnSubTeam: subTeam } = entry
    return [...groupsOfEntry(entry)].map((group) => ({ id, club, subTeam, group, merit, score, gold, xnine, hits }))
  })
  return candidates.sort((a, b) => a.club - b.club || a.subTeam - b.subTeam || a.group - b.group || byMerit(a, b))
}

/**
 * Composes the event's teams: a club's best archers of each group make its team. Where clubs may field several, the
 * next best make the next one; archers named for a sub-team make up that one.
 */
export function buildTeams(
  event: TeamEvent,
  eventClasses: readonly TeamEventClass[],
  entries: readonly RankingEntry[],
): Team[] {
  const places = new Map([...groupsOf(eventClasses)].map(([group, rows]) => [group, rows[0]!.EcNumber]))
  const size = sum(places.values())
  const isMulti = event.EvMultiTeam !== 0
  const isAllowed = (subTeam: number) => !event.EvMultiTeamNo || subTeam <= event.EvMultiTeamNo
  const hasPlace = (roster: readonly Candidate[], group: number) =>
    roster.filter((archer) => archer.group === group).length < places.get(group)!

  const teams = new Map<number, Omit<Team, 'components'> & { positions: Map<number, number> }>()
  let club = 0
  let subTeam = 0
  let group = 0
  let rosters = new Map<number, Candidate[]>()

  // A team completed twice has the sums of its second roster, and the archers of both by their positions.
  function write(TeSubTeam: number, roster: readonly Candidate[]) {
    const key = teamKey(club, TeSubTeam)
    const positions = teams.get(key)?.positions ?? new Map<number, number>()
    for (const [position, { id }] of roster.entries()) positions.set(id, position)
    const { score, gold, xnine, hits } = sumTotals(roster)
    teams.set(key, { TeCoId: club, TeSubTeam, TeScore: score, TeGold: gold, TeXnine: xnine, TeHits: hits, positions })
  }

  function writePartialTeams() {
    if (event.EvPartialTeam !== 1) return
    for (const [subTeam, roster] of rosters) {
      const isPartial = roster.length > 1 && roster.length < size
      if (isPartial && (subTeam === 0 || (isMulti && isAllowed(subTeam)))) write(subTeam, roster)
    }
  }

  // As in Ianseo, one pass fills the teams, and whoever is named for the one being filled joins it.
  for (const archer of candidatesOf(event, eventClasses, entries)) {
    if (archer.club !== club || (archer.subTeam && archer.subTeam !== subTeam)) {
      writePartialTeams()
      club = archer.club
      subTeam = archer.subTeam || Number(isMulti)
      group = archer.group
      rosters = new Map([[subTeam, []]])
    }
    if (isMulti && !archer.subTeam && (archer.group !== group || !hasPlace(rosters.get(subTeam)!, group))) {
      subTeam = archer.group === group ? subTeam + 1 : 1
      group = archer.group
      if (!rosters.has(subTeam)) rosters.set(subTeam, [])
    }
    const roster = rosters.get(subTeam)!
    if (!hasPlace(roster, archer.group) || roster.some(({ id }) => id === archer.id)) continue
    roster.push(archer)
    if (roster.length === size && isAllowed(subTeam)) write(subTeam, roster)
  }
  writePartialTeams()

  return [...teams.values()].map(({ positions, ...team }) => ({
    ...team,
    components: [...positions].sort(([, a], [, b]) => a - b).map(([id]) => id),
  }))
}

interface TeamArcher extends Totals {
  EnId: number
  /** Whether the team's result holds this score. */
  counted: boolean
}

const teamArcher = (EnId: number, { score, gold, xnine, hits }: Totals, counted: boolean): TeamArcher => ({
  EnId,
  score,
  gold,
  xnine,
  hits,
  counted,
})

const NOTHING_SHOT: Totals = { score: 0, gold: 0, xnine: 0, hits: 0 }

/** Each team's archers by team key: those who count, then the club's others beside its last team. */
export function teamArchers(
  event: TeamEvent,
  eventClasses: readonly TeamEventClass[],
  entries: readonly RankingEntry[],
  teams: readonly Pick<Team, 'TeCoId' | 'TeSubTeam' | 'components'>[],
): Map<number, TeamArcher[]> {
  const totals = new Map(entries.map((entry) => [entry.EnId, countedTotals(entry, event)]))
  const archers = new Map(
    teams.map(({ TeCoId, TeSubTeam, components }) => [
      teamKey(TeCoId, TeSubTeam),
      components.map((id) => teamArcher(id, totals.get(id) ?? NOTHING_SHOT, true)),
    ]),
  )
  const lastSubTeam = (club: number) =>
    Math.max(0, ...teams.filter(({ TeCoId }) => TeCoId === club).map(({ TeSubTeam }) => TeSubTeam))

  const listed = new Set(teams.flatMap(({ components }) => components))
  for (const candidate of candidatesOf(event, eventClasses, entries).sort(byMerit)) {
    const { id, club, subTeam } = candidate
    if (listed.has(id)) continue
    listed.add(id)
    const named = subTeam ? archers.get(teamKey(club, subTeam)) : undefined
    const team = named ?? archers.get(teamKey(club, lastSubTeam(club)))
    team?.push(teamArcher(id, candidate, false))
  }
  return archers
}
