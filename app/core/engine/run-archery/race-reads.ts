/*
 * Loads one phase of an event from the database and shapes it into the `Race` that changes to it
 * start from. `readRace` gathers the event, the rank and lap rows and the people, then works out
 * the format from the event's columns. People are keyed by entry and sub-team, the same text that
 * `rankKey` builds from a rank row, so the two can be matched without another query. Small helpers
 * name the parameters kept for each race and look up a class or a rank in what was loaded.
 */
import type { Database } from '../../db/database'
import type { CountriesRow, EntriesRow, EventsRow, RunArcheryRankRow, RunArcheryRow } from '../../db/schema'
import { placeholders } from '../../db/statements'
import { notFound } from '../../errors'
import { archerName } from '../names'
import { parametersOf } from '../settings/parameters'
import { type EventFormat, eventFormat } from './event-format'
import { type Entrant, isEmptySlot, keyOf, type RaceId, type RaceRows, rankKey } from './race-rows'

const MODULE = 'Marwen-RunArchery'

/** What the event keeps of a race: how its start list was drawn, and what the referees have noted of whom. */
export const raceParameters = (db: Database, tournamentId: number) => parametersOf(db, MODULE, tournamentId)
/**
 * Leaves out the tournament, which `raceParameters` passes separately. Team 1, event `RX` and
 * phase 2 give `Start-1-RX-2`; with another pattern, parameters stored under the old names would
 * no longer be found.
 */
const parameterName = (name: string, { team, event, phase }: RaceId) => `${name}-${team}-${event}-${phase}`
export const startParameter = (race: RaceId) => parameterName('Start', race)
export const notesParameter = (race: RaceId) => parameterName('Notes', race)

/** Somebody who runs, as lists name him. */
export interface Person {
  name: string
  club: string
  clubCode: string
  /** Empty for a team, as its class. */
  category: string
  klass: string
}

/**
 * The club columns can be null because `readPeople` uses a left join, which keeps people without a
 * matching club.
 */
type PersonRow = Pick<EntriesRow, 'EnId' | 'EnFirstName' | 'EnName' | 'EnDivision' | 'EnClass'> & {
  CoName: CountriesRow['CoName'] | null
  CoCode: CountriesRow['CoCode'] | null
}

export const personOf = (row: PersonRow): Person => ({
  name: archerName(row),
  club: row.CoName?.trim() ?? '',
  clubCode: row.CoCode?.trim() ?? '',
  category: row.EnDivision + row.EnClass,
  klass: row.EnClass,
})

/** From a club's second team on, the number tells them apart. */
export const teamOfClub = ({ CoName, CoCode }: Pick<CountriesRow, 'CoName' | 'CoCode'>, sub: number): Person => ({
  name: sub ? `${CoName.trim()} ${sub + 1}` : CoName.trim(),
  club: CoName.trim(),
  clubCode: CoCode.trim(),
  category: '',
  klass: '',
})

/** Those whose ids stand in a column of the phase. */
const readPeople = (db: Database, ids: string, { tournamentId, team, event, phase }: RaceId) =>
  db.query<PersonRow>(
    `SELECT EnId, EnFirstName, EnName, EnDivision, EnClass, CoName, CoCode
     FROM Entries LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
     WHERE EnId IN (SELECT ${ids})`,
    [tournamentId, team, event, phase],
  )
/**
 * Completes the `SELECT` inside `readPeople`. Its four placeholders must stay in the order
 * tournament, team, event, phase, as must those of `RUNNERS`.
 */
const ATHLETES =
  'RarEntry FROM RunArcheryRank WHERE RarTournament = ? AND RarTeam = ? AND RarEvent = ? AND RarPhase = ?'
/**
 * Taken from the laps, because a relay's rank rows hold club ids in `RarEntry` and not the ids of
 * people.
 */
const RUNNERS = 'RaArcher FROM RunArchery WHERE RaTournament = ? AND RaTeam = ? AND RaEvent = ? AND RaPhase = ?'

const readClubs = (db: Database, ids: readonly number[]) =>
  db.query<Pick<CountriesRow, 'CoId' | 'CoName' | 'CoCode'>>(
    `SELECT CoId, CoName, CoCode FROM Countries WHERE CoId IN (${placeholders(ids)})`,
    ids,
  )

/** Of the many columns of an event, those that a race goes by. */
const EVENT_COLUMNS = [
  ...(['EvCode', 'EvTeamEvent', 'EvEventName', 'EvMultiTeam', 'EvMixedTeam', 'EvMaxTeamPerson', 'EvElimType'] as const),
  ...(['EvFinEnds', 'EvTargetSize', 'EvDistance', 'EvFinArrows', 'EvE1Arrows', 'EvArrowPenalty'] as const),
  ...(['EvLoopPenalty', 'EvFinalFirstPhase', 'EvElim1', 'EvElim2'] as const),
]
/**
 * Derived from the list of columns, so a column added there reaches both the query and this type.
 */
export type RaceEventRow = Pick<EventsRow, (typeof EVENT_COLUMNS)[number]>

export async function requireEvent(db: Database, { tournamentId, team, event }: Omit<RaceId, 'phase'>) {
  const [row] = await db.query<RaceEventRow>(
    `SELECT ${EVENT_COLUMNS.join(', ')} FROM Events WHERE EvTournament = ? AND EvTeamEvent = ? AND EvCode = ?`,
    [tournamentId, team, event],
  )
  if (!row) throw notFound('Unknown event')
  return row
}

/** One phase of an event, with all who run it. */
export interface Race extends RaceRows {
  id: RaceId
  event: RaceEventRow
  format: EventFormat
  /** By their keys; nobody for a place that is still open. */
  people: ReadonlyMap<string, Person>
  /** The names of those who run a relay's laps. */
  runners: ReadonlyMap<number, string>
}

/**
 * Hands out the row objects as read. `alignRace` finds changes by object identity, so edit a copy,
 * as `withRank` does: a row changed in place would count as unchanged and not be written.
 */
export async function readRows(db: Database, { tournamentId, team, event, phase }: RaceId): Promise<RaceRows> {
  const key = [tournamentId, team, event, phase]
  const [ranks, laps] = await Promise.all([
    db.query<RunArcheryRankRow>(
      'SELECT * FROM RunArcheryRank WHERE RarTournament = ? AND RarTeam = ? AND RarEvent = ? AND RarPhase = ?',
      key,
    ),
    db.query<RunArcheryRow>(
      `SELECT * FROM RunArchery WHERE RaTournament = ? AND RaTeam = ? AND RaEvent = ? AND RaPhase = ?
       ORDER BY RaEntry, RaSubTeam, RaLap`,
      key,
    ),
  ])
  return { ranks, laps }
}

export async function readRace(db: Database, id: RaceId): Promise<Race> {
  const [event, rows, people] = await Promise.all([
    requireEvent(db, id),
    readRows(db, id),
    readPeople(db, id.team ? RUNNERS : ATHLETES, id),
  ])
  // For a relay the people read are its runners, while the entrants are clubs, whose ids are known
  // only once the rank rows are there. For individuals the people are the entrants themselves,
  // always with sub 0.
  const names = id.team
    ? { people: await readTeams(db, rows), runners: new Map(people.map((row) => [row.EnId, archerName(row)])) }
    : { people: new Map(people.map((row) => [keyOf({ entry: row.EnId, sub: 0 }), personOf(row)])), runners: NOBODY }
  return { ...rows, ...names, id, event, format: eventFormat(event) }
}

/**
 * Asks for each club once but names each team: entries `12-0` and `12-1` look up club 12 a single
 * time and give two people, the second with a 2 behind the club's name. Open places are dropped
 * before the query.
 */
async function readTeams(db: Database, { ranks }: RaceRows) {
  const entrants: Entrant[] = ranks.map(({ RarEntry, RarSubTeam }) => ({ entry: RarEntry, sub: RarSubTeam }))
  const ids = [...new Set(entrants.map(({ entry }) => entry).filter((entry) => !isEmptySlot(entry)))]
  const clubs = new Map((await readClubs(db, ids)).map((club) => [club.CoId, club]))
  return new Map(
    entrants.flatMap((entrant) => {
      const club = clubs.get(entrant.entry)
      // An entrant without a club row gets no entry in the map, so readers must cope with a
      // missing key.
      return club ? [[keyOf(entrant), teamOfClub(club, entrant.sub)] as const] : []
    }),
  )
}

const NOBODY: ReadonlyMap<number, string> = new Map()

/**
 * Returns a lookup bound to one race, which `writeRace` passes on to `recalculate`. Teams, open
 * places and unknown keys all give an empty text.
 */
export const classIn =
  ({ people }: Pick<Race, 'people'>) =>
  (key: string) =>
    people.get(key)?.klass ?? ''

/**
 * Gives undefined for an unknown key, where `requireRank` throws.
 */
export const rankOf = ({ ranks }: RaceRows, key: string) => ranks.find((rank) => rankKey(rank) === key)
