import { groupBy, sum } from '../../collections'
import { folded } from '../../db/folded'
import type { CountriesRow, EntriesRow, EventClassRow, EventsRow, QualificationsRow } from '../../db/schema'
import { archerName, categoryCode } from '../names'
import { losesRank } from '../ranking/irm'
import { teamCountry } from '../ranking/teams'
import { isSameCode } from '../rules/codes'
import { TEAM_MODES, type TeamMode } from './team-modes'

/** The club field of an archer that named teams of the event write; nothing where archers count for their clubs. */
export type TeamField = 'EnCountry2' | 'EnCountry3'
const FIELDS: Record<TeamMode, TeamField | null> = { 0: 'EnCountry2', 1: null, 2: 'EnCountry2', 3: 'EnCountry3' }

export const teamMode = (stored: number): TeamMode => TEAM_MODES.find((mode) => mode === stored) ?? 0
export const teamField = (mode: number) => FIELDS[teamMode(mode)]
export const allowsNamedTeams = (mode: number) => teamField(mode) !== null

export type TeamEvent = Pick<
  EventsRow,
  | 'EvCode'
  | 'EvEventName'
  | 'EvMixedTeam'
  | 'EvTeamCreationMode'
  | 'EvMultiTeam'
  | 'EvMultiTeamNo'
  | 'EvPartialTeam'
  | 'EvMaxTeamPerson'
  | 'EvProgr'
>
type TeamEventClass = Pick<
  EventClassRow,
  'EcCode' | 'EcTeamEvent' | 'EcDivision' | 'EcClass' | 'EcSubClass' | 'EcNumber'
>
export type TeamArcher = Pick<
  EntriesRow,
  | 'EnId'
  | 'EnCode'
  | 'EnName'
  | 'EnFirstName'
  | 'EnSex'
  | 'EnDivision'
  | 'EnClass'
  | 'EnSubClass'
  | 'EnAthlete'
  | 'EnStatus'
  | 'EnCountry'
  | 'EnCountry2'
  | 'EnCountry3'
  | 'EnSubTeam'
  | 'EnTeamClEvent'
  | 'EnTeamFEvent'
  | 'EnTeamMixEvent'
> &
  Pick<QualificationsRow, 'QuScore' | 'QuGold' | 'QuXnine' | 'QuIrmType'>
export type TeamClub = Pick<CountriesRow, 'CoId' | 'CoCode' | 'CoName' | 'CoNameComplete'>

/** What is stored of a competition's teams. */
export interface TeamRows {
  tournamentId: number
  events: TeamEvent[]
  eventClasses: TeamEventClass[]
  entries: TeamArcher[]
  countries: TeamClub[]
  /** The ids, among the clubs, of the teams that were composed here. */
  namedTeams: number[]
}

/** Categories from which a team of the event needs so many archers. */
export interface TeamGroup {
  group: number
  number: number
  classes: { division: string; cls: string; subClass: string }[]
}

export type CompositionStatus = 'complete' | 'reserve' | 'incomplete' | 'mix' | 'category'
export type TeamStatus = CompositionStatus | 'flag'
/** Why an archer of the event is in no team. */
export type LooseReason = 'flag' | 'noTeam' | 'alone'

export interface TeamMember {
  id: number
  name: string
  licence: string
  category: string
  group: number
  score: number
  /** Whether he is entered for the event. */
  flagOk: boolean
  club: string
}

export interface TeamView {
  key: string
  countryId: number
  subTeam: number
  code: string
  name: string
  /** Its archers count for it through a second club field. */
  named: boolean
  /** It was composed here. */
  editable: boolean
  members: TeamMember[]
  status: TeamStatus
  total: number
}

/** The groups of categories that make up a team of the event, in their order. */
export function eventGroups(code: string, eventClasses: readonly TeamEventClass[]): TeamGroup[] {
  const rows = eventClasses.filter((row) => row.EcTeamEvent && isSameCode(row.EcCode, code))
  return [...groupBy(rows, (row) => row.EcTeamEvent)]
    .map(([group, rows]) => ({
      group,
      number: rows[0]!.EcNumber || 1,
      classes: rows.map(({ EcDivision, EcClass, EcSubClass }) => ({
        division: EcDivision.trim(),
        cls: EcClass.trim(),
        subClass: EcSubClass.trim(),
      })),
    }))
    .sort((one, other) => one.group - other.group)
}

type Category = Pick<EntriesRow, 'EnDivision' | 'EnClass' | 'EnSubClass'>

/** The number of the first group that admits the archer, 0 for none. */
export function groupOf({ EnDivision, EnClass, EnSubClass }: Category, groups: readonly TeamGroup[]): number {
  const admits = ({ division, cls, subClass }: TeamGroup['classes'][number]) =>
    isSameCode(division, EnDivision) && isSameCode(cls, EnClass) && (!subClass || isSameCode(subClass, EnSubClass))
  return groups.find(({ classes }) => classes.some(admits))?.group ?? 0
}

export const isMixed = ({ EvMixedTeam }: Pick<TeamEvent, 'EvMixedTeam'>) => EvMixedTeam === 1

/** Whether the archer is entered for the event. */
export const takesPart = (
  entry: Pick<EntriesRow, 'EnTeamMixEvent' | 'EnTeamFEvent' | 'EnTeamClEvent'>,
  event: Pick<TeamEvent, 'EvMixedTeam'>,
) => (isMixed(event) ? entry.EnTeamMixEvent === 1 : entry.EnTeamFEvent === 1 && entry.EnTeamClEvent === 1)

export const isShooting = ({ EnAthlete, EnStatus }: Pick<EntriesRow, 'EnAthlete' | 'EnStatus'>) =>
  EnAthlete === 1 && EnStatus <= 1

/** Whether the archer's score may count for a team: who did not start or was disqualified brings it nothing. */
export const mayCount = (entry: TeamArcher) => isShooting(entry) && !losesRank(entry.QuIrmType)

export const clubName = ({ CoName, CoCode }: Pick<TeamClub, 'CoName' | 'CoCode'>) => CoName.trim() || CoCode.trim()

/** Whether members of these groups make a team. */
export function compositionStatus(
  members: readonly Pick<TeamMember, 'group'>[],
  groups: readonly TeamGroup[],
): CompositionStatus {
  const differences = groups.map(
    ({ group, number }) => members.filter((member) => member.group === group).length - number,
  )
  const isShort = differences.some((difference) => difference < 0)
  const isOver = differences.some((difference) => difference > 0)
  if (members.some(({ group }) => !group)) return 'category'
  if (isShort) return isOver ? 'mix' : 'incomplete'
  return isOver ? 'reserve' : 'complete'
}

const { compare } = new Intl.Collator('fr', { numeric: true })

export const byScore = (one: TeamArcher, other: TeamArcher) =>
  other.QuScore - one.QuScore || other.QuGold - one.QuGold || other.QuXnine - one.QuXnine || one.EnId - other.EnId

/**
 * Where clubs may field several teams, the next best archers make the next one. Who is left over stands by as a reserve
 * of the last, or in a team that is not complete where such teams count.
 */
function splitClub(
  archers: readonly TeamArcher[],
  event: TeamEvent,
  groups: readonly TeamGroup[],
): Map<TeamArcher, number> {
  const places = groups.map(({ group, number }) => ({
    number,
    archers: archers.filter((archer) => groupOf(archer, groups) === group).sort(byScore),
  }))
  const full = Math.min(...places.map(({ number, archers }) => Math.floor(archers.length / number)))
  const rest = archers.length - full * sum(places.map(({ number }) => number))
  const most = event.EvMultiTeamNo || Number.POSITIVE_INFINITY
  const teams = Math.min(most, Math.max(1, full + Number(event.EvPartialTeam === 1 && rest > 1)))
  return new Map(
    places.flatMap(({ number, archers }) =>
      archers.map((archer, index) => [archer, Math.min(teams, Math.floor(index / number) + 1)] as const),
    ),
  )
}

/** Whose scores make up a team's, of its members in their order: of each group, as many as it has places. */
const countedOf = (members: readonly TeamMember[], groups: readonly TeamGroup[]) =>
  groups.flatMap(({ group, number }) => members.filter((member) => member.group === group).slice(0, number))

const STATUS_ORDER: Record<TeamStatus, number> = {
  complete: 0,
  reserve: 0,
  flag: 1,
  incomplete: 2,
  mix: 3,
  category: 3,
}

function viewTeamEvent(event: TeamEvent, rows: TeamRows, clubs: ReadonlyMap<number, TeamClub>) {
  const mode = teamMode(event.EvTeamCreationMode)
  const field = teamField(mode)
  const groups = eventGroups(event.EvCode, rows.eventClasses)
  const size = sum(groups.map(({ number }) => number))
  const nameOf = (clubId: number) => {
    const club = clubs.get(clubId)
    return club ? clubName(club) : ''
  }
  const memberOf = (entry: TeamArcher): TeamMember => ({
    id: entry.EnId,
    name: archerName(entry),
    licence: entry.EnCode.trim(),
    category: categoryCode(entry),
    group: groupOf(entry, groups),
    score: entry.QuScore,
    flagOk: takesPart(entry, event),
    club: clubs.get(entry.EnCountry)?.CoName.trim() ?? '',
  })
  const countsFor = (entry: TeamArcher) => teamCountry(entry, mode)
  const isNamed = (entry: TeamArcher) => {
    const club = field ? entry[field] : 0
    return club !== 0 && club !== entry.EnCountry && club === countsFor(entry)
  }

  const loose: (TeamMember & { reason: LooseReason })[] = []
  const inTeams: TeamArcher[] = []
  for (const entry of rows.entries) {
    if (!mayCount(entry) || !groupOf(entry, groups)) continue
    const isTicked = takesPart(entry, event)
    if (!isTicked && !isNamed(entry)) {
      if (countsFor(entry)) loose.push({ ...memberOf(entry), reason: 'flag' })
    } else if (countsFor(entry)) inTeams.push(entry)
    else loose.push({ ...memberOf(entry), reason: 'noTeam' })
  }

  function teamOf(countryId: number, subTeam: number, members: TeamMember[], named: boolean): TeamView {
    const composition = compositionStatus(members, groups)
    const isEnough = composition === 'complete' || composition === 'reserve'
    const ticked = members.filter(({ flagOk }) => flagOk)
    return {
      key: `${countryId}#${subTeam}`,
      countryId,
      subTeam,
      code: clubs.get(countryId)?.CoCode.trim() ?? '',
      name: nameOf(countryId),
      named,
      editable: rows.namedTeams.includes(countryId),
      members,
      status: isEnough && ticked.length < members.length ? 'flag' : composition,
      total: sum(countedOf(ticked, groups).map(({ score }) => score)),
    }
  }

  const teams: TeamView[] = []
  for (const [countryId, archers] of groupBy(inTeams, countsFor)) {
    const unnumbered = archers.filter((entry) => !entry.EnSubTeam && takesPart(entry, event))
    const isSplit = event.EvMultiTeam !== 0 && unnumbered.length > size
    const subTeams = isSplit ? splitClub(unnumbered, event, groups) : new Map<TeamArcher, number>()
    for (const [subTeam, entries] of groupBy(
      archers,
      (entry) => subTeams.get(entry) ?? (entry.EnSubTeam || Number(isSplit)),
    )) {
      const members = entries.map(memberOf).sort((a, b) => b.score - a.score || compare(a.name, b.name))
      const named = entries.some(isNamed)
      if (!named && members.length === 1 && size > 1) loose.push({ ...members[0]!, reason: 'alone' })
      else teams.push(teamOf(countryId, subTeam, members, named))
    }
  }
  // A composed team of whom nobody may count goes on holding its code, and can be changed.
  const emptied = rows.namedTeams.filter(
    (id) =>
      !teams.some(({ countryId }) => countryId === id) &&
      rows.entries.some((entry) => field && entry[field] === id && groupOf(entry, groups)),
  )
  teams.push(...emptied.map((id) => teamOf(id, 0, [], true)))

  const complete = teams.filter(({ status }) => !STATUS_ORDER[status]).length
  return {
    code: event.EvCode,
    name: event.EvEventName.trim() || event.EvCode,
    mixed: isMixed(event),
    mode,
    field,
    multiTeam: event.EvMultiTeam !== 0,
    groups,
    size,
    teams: teams.sort(
      (a, b) => STATUS_ORDER[a.status] - STATUS_ORDER[b.status] || b.total - a.total || compare(a.name, b.name),
    ),
    loose: loose.sort((a, b) => compare(a.name, b.name)),
    counts: { complete, toFix: teams.length - complete, loose: loose.length },
    /** Whether a team is there that will be ranked. */
    isShot: complete > 0 || (event.EvPartialTeam === 1 && teams.length > emptied.length),
  }
}
export type TeamEventView = ReturnType<typeof viewTeamEvent>

/** Each team event with its teams as they will be ranked, and the archers of the event who are in none. */
export function buildTeamsView(rows: TeamRows): TeamEventView[] {
  const clubs = new Map(rows.countries.map((club) => [club.CoId, club]))
  return rows.events.map((event) => viewTeamEvent(event, rows, clubs))
}

const MOST_IN_SUGGESTION = 8

/** A code for a team of that name which no other club or team has: "Valcroix Mixte 2" gives VALM2. */
export function suggestTeamCode(name: string, countries: readonly TeamClub[], teamId: number): string {
  const words = folded(name)
    .split(/[^A-Z0-9]+/)
    .filter(Boolean)
  const [first = '', ...others] = words.filter((word) => /[A-Z]/.test(word))
  const digits = words.filter((word) => !/[A-Z]/.test(word)).join('')
  const base = [first.slice(0, 3), ...others.map((word) => word[0]), digits].join('').slice(0, MOST_IN_SUGGESTION)
  const taken = new Set(countries.filter(({ CoId }) => CoId !== teamId).map(({ CoCode }) => folded(CoCode)))
  const numbered = Array.from({ length: 98 }, (_, index) => {
    const number = String(index + 2)
    return base.slice(0, MOST_IN_SUGGESTION - number.length) + number
  })
  return [base, ...numbered].find((code) => !taken.has(code)) ?? base
}
