import type { Database } from '../../db/database'
import type { CountriesRow, EntriesRow, EventClassRow, EventsRow, TournamentRow } from '../../db/schema'
import { notFound } from '../../errors'
import { archerName, compareText, licenceOf } from '../names'
import { eventFormat } from './event-format'
import { type Person, personOf, type RaceEventRow, teamOfClub } from './race-reads'
import { type Entrant, keyOf } from './race-rows'
import { defaultRunners, possibleRelays, type Relay, type Runner } from './relays'

type Archer = Pick<
  EntriesRow,
  | 'EnId'
  | 'EnCode'
  | 'EnFirstName'
  | 'EnName'
  | 'EnSex'
  | 'EnDivision'
  | 'EnClass'
  | 'EnSubClass'
  | 'EnCountry'
  | 'EnIndFEvent'
  | 'EnTeamFEvent'
  | 'EnTeamMixEvent'
> &
  Pick<CountriesRow, 'CoName' | 'CoCode'> & { localBib: string | null }

type Club = Pick<CountriesRow, 'CoId' | 'CoName' | 'CoCode'>

/** Everybody in a competition, and what its events ask of them. */
export interface Field {
  tournament: Pick<TournamentRow, 'ToCode' | 'ToName' | 'ToType' | 'ToWhenFrom' | 'ToWhenTo' | 'ToWhere'>
  events: EventsRow[]
  classes: EventClassRow[]
  archers: Archer[]
  clubs: Club[]
}

export async function readField(db: Database, tournamentId: number): Promise<Field> {
  const [tournament] = await db.query<Field['tournament']>(
    'SELECT ToCode, ToName, ToType, ToWhenFrom, ToWhenTo, ToWhere FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  if (!tournament) throw notFound('Tournament not found')
  return {
    tournament,
    events: await db.query('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvProgr, EvCode', [
      tournamentId,
    ]),
    classes: await db.query('SELECT * FROM EventClass WHERE EcTournament = ?', [tournamentId]),
    archers: await db.query(
      `SELECT EnId, EnCode, EnFirstName, EnName, EnSex, EnDivision, EnClass, EnSubClass, EnCountry, EnIndFEvent,
         EnTeamFEvent, EnTeamMixEvent, COALESCE(CoName, '') AS CoName, COALESCE(CoCode, '') AS CoCode,
         (SELECT MIN(EdExtra) FROM ExtraData WHERE EdId = EnId AND EdType = 'Z' AND EdExtra <> '') AS localBib
       FROM Entries LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
       WHERE EnTournament = ? AND EnAthlete = 1`,
      [tournamentId],
    ),
    clubs: await db.query('SELECT CoId, CoName, CoCode FROM Countries WHERE CoTournament = ?', [tournamentId]),
  }
}

/** The lowest group of an event for which an archer counts; individual events have the group 0. */
function groupIn(archer: Archer, classes: readonly EventClassRow[]): number | undefined {
  const groups = classes
    .filter(
      ({ EcDivision, EcClass, EcSubClass }) =>
        EcDivision === archer.EnDivision && EcClass === archer.EnClass && ['', archer.EnSubClass].includes(EcSubClass),
    )
    .map(({ EcTeamEvent }) => EcTeamEvent)
  return groups.length ? Math.min(...groups) : undefined
}

/** Somebody who may race, or a team that its club can field. */
export interface Candidate extends Entrant, Person {
  key: string
  /** What he wears unless somebody gives him another one; a team and who has no licence get a number with their entry. */
  bib: string
  sex?: number
  members?: Runner[]
  /** Who runs each lap, the first first, while nobody has chosen. */
  runners: number[]
}

const ofEvent = ({ classes }: Field, { EvCode, EvTeamEvent }: RaceEventRow) =>
  classes.filter((row) => row.EcCode === EvCode && row.EcTeamEvent > 0 === EvTeamEvent > 0)

function soloists(field: Field, event: RaceEventRow): Candidate[] {
  const classes = ofEvent(field, event)
  const { laps } = eventFormat(event)
  return field.archers
    .filter((archer) => archer.EnIndFEvent === 1 && groupIn(archer, classes) !== undefined)
    .map((archer) => ({
      entry: archer.EnId,
      sub: 0,
      key: keyOf({ entry: archer.EnId, sub: 0 }),
      ...personOf(archer),
      bib: archer.localBib?.trim() || licenceOf(archer.EnCode),
      sex: archer.EnSex,
      runners: Array.from({ length: laps }, () => archer.EnId),
    }))
    .toSorted((one, other) => compareText(one.name, other.name))
}

/** Who may run a relay, as its clubs put their teams together. */
function relayRunners(field: Field, event: RaceEventRow): Runner[] {
  const classes = ofEvent(field, event)
  const takesPart = (archer: Archer) => (event.EvMixedTeam ? archer.EnTeamMixEvent : archer.EnTeamFEvent) === 1
  return field.archers
    .filter((archer) => archer.EnCountry > 0 && takesPart(archer))
    .flatMap((archer) => {
      const group = groupIn(archer, classes)
      if (!group) return []
      return [{ id: archer.EnId, name: archerName(archer), sex: archer.EnSex, group, clubId: archer.EnCountry }]
    })
    .toSorted((one, other) => other.sex - one.sex || compareText(one.name, other.name))
}

function relays(field: Field, event: RaceEventRow): Candidate[] {
  const format = eventFormat(event)
  const clubs = new Map(field.clubs.map((club) => [club.CoId, club]))
  return possibleRelays(relayRunners(field, event), format, event.EvMultiTeam !== 0)
    .flatMap((relay: Relay) => {
      const club = clubs.get(relay.clubId)
      if (!club) return []
      const entrant = { entry: relay.clubId, sub: relay.subTeam }
      const runners = defaultRunners(relay, format)
      return [
        {
          ...entrant,
          key: keyOf(entrant),
          ...teamOfClub(club, relay.subTeam),
          bib: '',
          members: relay.members,
          runners,
        },
      ]
    })
    .toSorted((one, other) => compareText(one.clubCode, other.clubCode) || one.sub - other.sub)
}

/** Who may race an event, entered or not. */
export const candidatesFor = (field: Field, event: RaceEventRow): Candidate[] =>
  event.EvTeamEvent ? relays(field, event) : soloists(field, event)

/** All of a club who may run in a relay, also where it can no longer fill the team that it has entered. */
export const clubRunners = (field: Field, event: RaceEventRow, clubId: number): Runner[] =>
  relayRunners(field, event).filter((runner) => runner.clubId === clubId)
