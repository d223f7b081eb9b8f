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
import { alignRows, type RowValues, updateRows } from '../../db/statements'
import { type BracketSlot, behindDraw, holdsOthers, isDrawn, isPlayed } from './drawn-brackets'
import { buildIndividualsMembership, computeEventRanking, shootOffSituationChanged } from './event-ranking'
import { categoryOf, type RankingEntry } from './ranking'
import { type QualificationRanks, rankDivClass } from './stored-ranks'
import { teamKey } from './team-key'
import { rankTeamEvent, teamEventChanged } from './team-ranking'
import { buildTeams, type Team } from './teams'

export type StoredEntry = RankingEntry & QualificationRanks & Pick<QualificationsRow, 'QuId'>

/** What a re-ranking reads of a competition. */
export interface StoredCompetition {
  tournamentId: number
  /** How many distances it shoots. */
  distances: number
  /** Whether its events are races, whose teams their runners make up. */
  isRunArchery: boolean
  /** The time by the database's clock. */
  now: string
  entries: StoredEntry[]
  eventClasses: EventClassRow[]
  events: EventsRow[]
  individuals: IndividualsRow[]
  teams: TeamsRow[]
  components: TeamComponentRow[]
  /** Who stands in which bracket; none while no bracket is drawn. */
  slots: readonly BracketSlot[]
}

/** The statements that bring every rank of a competition, its events' members and its teams up to date. */
export const rerank = (competition: StoredCompetition): Statement[] => [
  ...rerankCategories(competition),
  ...rerankIndividualEvents(competition),
  ...rebuildTeams(competition),
]

/**
 * A row of all these values. For thousands of rows at each saved score, spreading several objects into one takes a
 * hundred times as long.
 */
const join = <First extends object>(first: First, ...others: readonly RowValues[]): First & RowValues =>
  Object.assign({}, first, ...others)

function rerankCategories({ entries }: StoredCompetition) {
  const wanted = [...rankDivClass(entries)].map(([QuId, ranks]) => join({ QuId }, ranks))
  return alignRows('Qualifications', ['QuId'], entries, wanted)
}

export const REOPENED = { EvShootOff: 0, EvE1ShootOff: 0, EvE2ShootOff: 0 }

/** Takes everybody out of matches that nobody has shot, byes among them. */
const emptyMatches = ({ EvCode, EvTeamEvent, EvTournament }: EventsRow) =>
  EvTeamEvent
    ? updateRows(
        'TeamFinals',
        { TfTeam: 0, TfSubTeam: 0, TfWinLose: 0, TfTie: 0, TfIrmType: 0 },
        { TfTournament: EvTournament, TfEvent: EvCode },
      )
    : updateRows(
        'Finals',
        { FinAthlete: 0, FinWinLose: 0, FinTie: 0, FinIrmType: 0 },
        { FinTournament: EvTournament, FinEvent: EvCode },
      )

/** A changed event needs its shoot-offs again, and its bracket is no longer drawn: nobody is called to its matches. */
function reopen(event: EventsRow, { events }: Pick<StoredCompetition, 'events'>) {
  const { EvCode, EvTeamEvent, EvTournament, EvShootOff } = event
  const wanted = { EvCode, EvTeamEvent, EvTournament, ...REOPENED }
  const hasBelow = events.some((below) => below.EvCodeParent === EvCode && below.EvTeamEvent === EvTeamEvent)
  return [
    ...alignRows('Events', ['EvCode', 'EvTeamEvent', 'EvTournament'], [event], [wanted]),
    // Brackets that hang together stay as they are until they are drawn again.
    ...(EvShootOff === 1 && !hasBelow ? [emptyMatches(event)] : []),
  ]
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
  competition: StoredCompetition,
  code: string,
  event: EventsRow | undefined,
  members: readonly RankingEntry[],
  stored: readonly IndividualsRow[],
): Statement[] {
  const { tournamentId, distances } = competition
  const keysOf = (IndId: number) => ({ IndId, IndEvent: code, IndTournament: tournamentId })
  const alignMembers = (ranksOf: (entry: RankingEntry) => RowValues, others: readonly RowValues[] = []) =>
    alignRows('Individuals', Object.keys(keysOf(0)), stored, [
      ...members.map((entry) => join(keysOf(entry.EnId), { IndIrmType: entry.QuIrmType }, ranksOf(entry))),
      ...others,
    ])
  if (!event) return alignMembers(() => ({}))

  const results = computeEventRanking(event, members, distances)
  // Whoever was deleted has left no row to compare with.
  const isChanged = shootOffSituationChanged(stored, results) || holdsOthers(competition, event, results)
  if (isDrawn(event) && (isPlayed(competition, event) || !isChanged)) {
    const { keepsPlace, placeOf } = behindDraw(
      competition,
      event,
      stored.map(({ IndId, IndRank, IndRankFinal, IndSO }) => ({
        id: IndId,
        rank: IndRank,
        finalRank: IndRankFinal,
        mark: IndSO,
      })),
    )
    const behind = members.filter(({ EnId }) => !keepsPlace(EnId))
    const ranks = computeEventRanking({ ...event, EvFinalFirstPhase: 0 }, behind, distances)
    const gone = stored.filter(({ IndId }) => keepsPlace(IndId) && !results.has(IndId))
    const placedAt = (id: number) => {
      const { place, finalPlace } = placeOf(id, ranks.get(id)?.standing.IndRank)
      return { IndRank: place, IndRankFinal: finalPlace }
    }
    return alignMembers(
      ({ EnId }) => join(results.get(EnId)!.current, placedAt(EnId)),
      gone.map(({ IndId }) => join(keysOf(IndId), placedAt(IndId))),
    )
  }

  const wasDrawn = event.EvShootOff === 1
  const ranks = alignMembers(({ EnId }) => {
    const { current, standing } = results.get(EnId)!
    return join(current, NO_TIE_BREAK, wasDrawn ? { IndRankFinal: 0 } : {}, standing)
  })
  return wasDrawn ? [...reopen(event, competition), ...ranks] : ranks
}

function rebuildTeams(competition: StoredCompetition): Statement[] {
  const { entries, eventClasses, events, teams, components, isRunArchery } = competition
  if (isRunArchery) return []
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

/** A team before its shoot-off. */
const NOT_SHOT_OFF = { TeTieBreak: '', TeTbDecoded: '', TeTbClosest: 0 }
/** A team of a changed event, before anything is shot off or played. */
const UNDECIDED = { ...NOT_SHOT_OFF, TeIrmType: 0, TeIrmTypeFinal: 0 }

/** In Division 1 the organiser gives the teams their places, before anybody has shot. */
const isPlacedByHand = (team: TeamsRow) => team.TeRank !== 0 && team.TeScore === 0

type BuiltTeam = Omit<Team, 'components'>

const keyOf = ({ TeCoId, TeSubTeam }: Pick<TeamsRow, 'TeCoId' | 'TeSubTeam'>) => teamKey(TeCoId, TeSubTeam)

/** The teams of an event whose bracket is drawn. */
function teamsBehindDraw(
  competition: StoredCompetition,
  event: EventsRow,
  teams: readonly BuiltTeam[],
  stored: readonly TeamsRow[],
) {
  const { keepsPlace, placeOf } = behindDraw(
    competition,
    event,
    stored.map((row) => ({ id: keyOf(row), rank: row.TeRank, finalRank: row.TeRankFinal, mark: row.TeSO })),
  )
  const behind = teams.filter((team) => !keepsPlace(keyOf(team)))
  const ranks = rankTeamEvent({ ...event, EvFinalFirstPhase: 0 }, behind)
  const built = new Set(teams.map(keyOf))
  const gone = stored.filter((row) => keepsPlace(keyOf(row)) && !built.has(keyOf(row)))
  return [...teams, ...gone.map(({ TeCoId, TeSubTeam }) => ({ TeCoId, TeSubTeam }))].map((team) => {
    const { place, finalPlace } = placeOf(keyOf(team), ranks.get(keyOf(team))?.TeRank)
    return join(team, { TeRank: place, TeRankFinal: finalPlace })
  })
}

/** The teams of any other event; where their results have changed, all that was decided among them is void. */
function rankedTeams(event: EventsRow, teams: readonly BuiltTeam[], stored: readonly TeamsRow[]) {
  const ranks = rankTeamEvent(event, teams)
  const ranked = teams.map((team) => Object.assign({ TeTie: 0, TeRank: 0, TeSO: 0 }, team, ranks.get(keyOf(team))))
  const isChanged = teamEventChanged(stored, ranked)
  const hasFinals = event.EvFinalFirstPhase !== 0
  const before = new Map(stored.map((row) => [keyOf(row), row]))
  const rows = ranked.map((team) => {
    const { TeRank } = team
    const old = before.get(keyOf(team))
    if (isChanged || !old) return join(team, UNDECIDED, { TeRankFinal: hasFinals ? 0 : TeRank })
    if (!hasFinals) return join(team, { TeRankFinal: TeRank })
    // Whoever takes a draw back may have mistyped the shoot-off that decided its ranks.
    return join(team, NOT_SHOT_OFF, { TeRankFinal: old.TeRankFinal })
  })
  return { isChanged, rows }
}

function rerankTeamEvent(
  competition: StoredCompetition,
  event: EventsRow,
  teams: readonly Team[],
  stored: readonly TeamsRow[],
  storedComponents: readonly TeamComponentRow[],
): Statement[] {
  if (stored.some(isPlacedByHand)) return []

  const { tournamentId, now } = competition
  const built = teams.map(({ components, ...team }) => team)
  const ranked = rankedTeams(event, built, stored)
  const { rows, isChanged } =
    isDrawn(event) && (isPlayed(competition, event) || !ranked.isChanged)
      ? { rows: teamsBehindDraw(competition, event, built, stored), isChanged: false }
      : ranked

  const keys = { TeEvent: event.EvCode, TeTournament: tournamentId, TeFinEvent: 1 }
  const complete = new Set(built.map(keyOf))
  const incomplete = new Set(rows.map(keyOf).filter((key) => !complete.has(key)))
  return [
    ...(isChanged ? reopen(event, competition) : []),
    ...alignRows(
      'Teams',
      ['TeCoId', 'TeSubTeam', ...Object.keys(keys)],
      stored,
      rows.map((team) => join(keys, team)),
      { TeTimeStamp: now },
    ),
    ...alignRows(
      'TeamComponent',
      ['TcCoId', 'TcSubTeam', 'TcTournament', 'TcEvent', 'TcId', 'TcFinEvent'],
      // A team that keeps its place without being complete any more keeps its archers, too.
      storedComponents.filter(({ TcCoId, TcSubTeam }) => !incomplete.has(teamKey(TcCoId, TcSubTeam))),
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
