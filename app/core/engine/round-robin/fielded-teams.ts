import { groupBy, sum } from '../../collections'
import { teamCountry } from '../ranking/teams'
import {
  byScore,
  clubName,
  eventGroups,
  groupOf,
  isShooting,
  type TeamArcher,
  type TeamEvent,
  type TeamRows,
  takesPart,
} from '../teams/team-formation'

/** The teams of this kind have no second team of the same club: a named team has a code of its own. */
const SUB_TEAM = 0
export const poolTeamKey = (clubId: number) => `${clubId}-${SUB_TEAM}`

const KEY = /^(\d+)-\d+$/
/** The club in a team's key; nothing for any other text. */
export const clubInKey = (key: unknown) => Number(String(key).match(KEY)?.[1]) || undefined

const { compare } = new Intl.Collator('fr', { numeric: true })

const total = (archers: readonly TeamArcher[], column: 'QuScore' | 'QuGold' | 'QuXnine') =>
  sum(archers.map((archer) => archer[column]))

/** Who shoots for each club in a team event, by the event's own rule. */
export function archersByClub(event: TeamEvent, { eventClasses, entries }: Pick<TeamRows, 'eventClasses' | 'entries'>) {
  const groups = eventGroups(event.EvCode, eventClasses)
  const archers = entries.filter((entry) => isShooting(entry) && takesPart(entry, event) && groupOf(entry, groups))
  const clubs = groupBy(archers, (entry) => teamCountry(entry, event.EvTeamCreationMode))
  clubs.delete(0)
  return { groups, clubs }
}

/** The teams that clubs can field in an event, the best first: of each group of categories its best archers. */
export function fieldedTeams(event: TeamEvent, rows: TeamRows) {
  const { groups, clubs } = archersByClub(event, rows)
  const countries = new Map(rows.countries.map((club) => [club.CoId, club]))
  const teams = [...clubs]
    .flatMap(([clubId, archers]) => {
      const club = countries.get(clubId)
      if (!club) return []
      const sorted = archers.toSorted(byScore)
      const roster = groups.flatMap(({ group, number }) =>
        sorted.filter((archer) => groupOf(archer, groups) === group).slice(0, number),
      )
      return {
        clubId,
        code: club.CoCode.trim(),
        name: club.CoNameComplete.trim() || clubName(club),
        archers: archers.length,
        roster,
        /** How many archers are wanting for a whole team. */
        missing: sum(groups.map(({ number }) => number)) - roster.length,
        score: total(roster, 'QuScore'),
        gold: total(roster, 'QuGold'),
        xnine: total(roster, 'QuXnine'),
      }
    })
    .sort((a, b) => b.score - a.score || b.gold - a.gold || b.xnine - a.xnine || compare(a.name, b.name))
  const isSame = (a: (typeof teams)[number], b: (typeof teams)[number]) =>
    a.score === b.score && a.gold === b.gold && a.xnine === b.xnine
  return teams.map((team) => ({ ...team, rank: 1 + teams.findIndex((other) => isSame(other, team)) }))
}
export type FieldedTeam = ReturnType<typeof fieldedTeams>[number]
