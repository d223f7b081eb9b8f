import { groupBy } from '../../collections'
import type { Statement } from '../../db/database'
import type {
  EventClassRow,
  EventsRow,
  IndividualsRow,
  QualificationsRow,
  TeamComponentRow,
  TeamsRow,
} from '../../db/schema'
import { alignRows, type RowValues } from '../../db/statements'
import { type QualificationRanks, rankDivClass } from './category-ranking'
import { buildIndividualsMembership, computeEventRanking, shootOffSituationChanged } from './event-ranking'
import { categoryOf, type RankingEntry } from './ranking'
import { teamKey } from './team-key'
import { rankTeamEvent, teamEventChanged } from './team-ranking'
import { buildTeams, type Team } from './teams'

export type StoredEntry = RankingEntry & QualificationRanks & Pick<QualificationsRow, 'QuId'>

/** What a re-ranking reads of a competition. */
export interface StoredCompetition {
  tournamentId: number
  /** How many distances it shoots. */
  distances: number
  /** The time by the database's clock. */
  now: string
  entries: StoredEntry[]
  eventClasses: EventClassRow[]
  events: EventsRow[]
  individuals: IndividualsRow[]
  teams: TeamsRow[]
  components: TeamComponentRow[]
}

/** The statements that bring every rank of a competition, its events' members and its teams up to date. */
export const rerank = (competition: StoredCompetition): Statement[] => [
  ...rerankCategories(competition),
  ...rerankIndividualEvents(competition),
  ...rebuildTeams(competition),
]

function rerankCategories({ entries }: StoredCompetition) {
  const wanted = [...rankDivClass(entries)].map(([QuId, ranks]) => ({ QuId, ...ranks }))
  return alignRows('Qualifications', ['QuId'], entries, wanted)
}

export const REOPENED = { EvShootOff: 0, EvE1ShootOff: 0, EvE2ShootOff: 0 }

/** A changed event needs its shoot-offs again, and its bracket is no longer drawn. */
const reopen = (event: EventsRow) => {
  const { EvCode, EvTeamEvent, EvTournament } = event
  const wanted = { EvCode, EvTeamEvent, EvTournament, ...REOPENED }
  return alignRows('Events', ['EvCode', 'EvTeamEvent', 'EvTournament'], [event], [wanted])
}

function rerankIndividualEvents(competition: StoredCompetition): Statement[] {
  const { entries, eventClasses, events, individuals } = competition
  const members = buildIndividualsMembership(
    entries,
    eventClasses.filter((row) => row.EcTeamEvent === 0),
  )
  const stored = groupBy(individuals, (row) => row.IndEvent)
  return [...new Set([...stored.keys(), ...members.keys()])].flatMap((code) => {
    const event = events.find((row) => row.EvCode === code && row.EvTeamEvent === 0)
    return rerankIndividualEvent(competition, code, event, members.get(code) ?? [], stored.get(code) ?? [])
  })
}

const NO_TIE_BREAK = { IndTieBreak: '', IndTbDecoded: '', IndTbClosest: 0 }

function rerankIndividualEvent(
  { tournamentId, distances }: StoredCompetition,
  code: string,
  event: EventsRow | undefined,
  members: readonly RankingEntry[],
  stored: readonly IndividualsRow[],
): Statement[] {
  const alignMembers = (ranksOf: (entry: RankingEntry) => RowValues) =>
    alignRows(
      'Individuals',
      ['IndId', 'IndEvent', 'IndTournament'],
      stored,
      members.map((entry) => ({
        IndId: entry.EnId,
        IndEvent: code,
        IndTournament: tournamentId,
        IndIrmType: entry.QuIrmType,
        ...ranksOf(entry),
      })),
    )
  if (!event) return alignMembers(() => ({}))

  const results = computeEventRanking(event, members, distances)
  const isDrawn = event.EvShootOff === 1
  if (isDrawn && event.EvFinalFirstPhase && !shootOffSituationChanged(stored, results)) {
    return alignMembers(({ EnId }) => results.get(EnId)!.current)
  }

  const ranks = alignMembers(({ EnId }) => {
    const { current, standing } = results.get(EnId)!
    return { ...current, ...NO_TIE_BREAK, ...(isDrawn && { IndRankFinal: 0 }), ...standing }
  })
  return isDrawn ? [...reopen(event), ...ranks] : ranks
}

function rebuildTeams(competition: StoredCompetition): Statement[] {
  const { entries, eventClasses, events, teams, components } = competition
  const archersOf = groupBy(entries, (entry) => categoryOf(entry.EnDivision, entry.EnClass))
  const classesOf = groupBy(
    eventClasses.filter((row) => row.EcTeamEvent > 0),
    (row) => row.EcCode,
  )
  const teamsOf = groupBy(teams, (row) => row.TeEvent)
  const componentsOf = groupBy(components, (row) => row.TcEvent)
  return events.flatMap((event) => {
    const classes = event.EvTeamEvent === 1 && classesOf.get(event.EvCode)
    if (!classes) return []
    const categories = new Set(classes.map((row) => categoryOf(row.EcDivision, row.EcClass)))
    const archers = [...categories].flatMap((category) => archersOf.get(category) ?? [])
    const teams = buildTeams(event, classes, archers)
    const stored = teamsOf.get(event.EvCode) ?? []
    return rerankTeamEvent(competition, event, teams, stored, componentsOf.get(event.EvCode) ?? [])
  })
}

/** A team of a changed event, before anything is shot off or played. */
const UNDECIDED = { TeTieBreak: '', TeTbDecoded: '', TeTbClosest: 0, TeIrmType: 0, TeIrmTypeFinal: 0 }

/** In Division 1 the organiser gives the teams their places, before anybody has shot. */
const isPlacedByHand = (team: TeamsRow) => team.TeRank !== 0 && team.TeScore === 0

function rerankTeamEvent(
  { tournamentId, now }: StoredCompetition,
  event: EventsRow,
  teams: readonly Team[],
  stored: readonly TeamsRow[],
  storedComponents: readonly TeamComponentRow[],
): Statement[] {
  if (stored.some(isPlacedByHand)) return []

  const ranks = rankTeamEvent(event, teams)
  const ranked = teams.map(({ components, ...team }) => ({
    ...team,
    TeTie: 0,
    ...(ranks.get(teamKey(team.TeCoId, team.TeSubTeam)) ?? { TeRank: 0, TeSO: 0 }),
  }))
  const isChanged = teamEventChanged(stored, ranked)
  const hasFinals = event.EvFinalFirstPhase !== 0
  const rows = new Map(stored.map((row) => [teamKey(row.TeCoId, row.TeSubTeam), row]))

  function standingOf({ TeCoId, TeSubTeam, TeRank, TeSO }: (typeof ranked)[number]) {
    const old = rows.get(teamKey(TeCoId, TeSubTeam))
    if (isChanged || !old) return { ...UNDECIDED, TeRank, TeSO, TeRankFinal: hasFinals ? 0 : TeRank }
    // In the bracket, a shoot-off may have decided the stored rank.
    const rank = old.TeSO ? old.TeRank : TeRank
    return { TeRank: rank, TeRankFinal: hasFinals ? old.TeRankFinal : rank }
  }

  const keys = { TeEvent: event.EvCode, TeTournament: tournamentId, TeFinEvent: 1 }
  return [
    ...(isChanged ? reopen(event) : []),
    ...alignRows(
      'Teams',
      ['TeCoId', 'TeSubTeam', ...Object.keys(keys)],
      stored,
      ranked.map((team) => ({ ...keys, ...team, ...standingOf(team) })),
      { TeTimeStamp: now },
    ),
    ...alignRows(
      'TeamComponent',
      ['TcCoId', 'TcSubTeam', 'TcTournament', 'TcEvent', 'TcId', 'TcFinEvent'],
      storedComponents,
      teams.flatMap(({ TeCoId, TeSubTeam, components }) =>
        components.map((TcId, index) => ({
          TcCoId: TeCoId,
          TcSubTeam: TeSubTeam,
          TcTournament: tournamentId,
          TcEvent: event.EvCode,
          TcId,
          TcFinEvent: 1,
          TcOrder: index + 1,
        })),
      ),
    ),
  ]
}
