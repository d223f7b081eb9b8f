import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { EventClassRow, EventsRow, IndividualsRow, TeamComponentRow } from '../../db/schema'
import { BEURSAULT_TYPE } from '../beursault/beursault'
import { loadRankingEntries } from '../ranking/qualification-ranking.store'
import type { Totals } from '../ranking/ranking'
import { teamKey } from '../ranking/team-key'
import { teamArchers } from '../ranking/teams'
import { readNamedTeams } from '../teams/named-teams.store'
import type { FinalsEvent } from './bracket'
import { readByEvent } from './event-rows'
import { type Places, type Ranked, withPlaces } from './places'

interface Person {
  /** The entry. */
  id: number
  familyName: string
  givenName: string
}

/** Who shoots for a team, with the own club. */
interface Member extends Person {
  clubCode: string
  clubName: string
}

/** Who shot for a team until another one came in. */
interface Replaced extends Member {
  /** The entry of that one. */
  comes: number
  /** "2027-06-13 14:30:00" */
  at: string
}

/** An archer of a team's club, beside those whose scores count. */
interface TeamArcher extends Person {
  code: string
  score: number
  gold: number
  xnine: number
  counted: boolean
}

/** An archer or a team of an event, with its qualification. */
export interface BracketEntrant extends Ranked, Places {
  /** The entry, or the team's key. */
  id: number
  so: number
  /** The shoot-off of the qualification, as shown. */
  tiebreak: string
  code: string
  clubCode: string
  /** As narrow places show it, in 30 letters at most. */
  club: string
  /** The club's name in full. */
  clubName: string
  score: number
  gold: number
  xnine: number
  hits: number

  /** After a pool, the best place of those who are level with this one, as long as nobody has settled their order. */
  openFrom?: number

  /** Of an archer at a Beursault, where they rank before the points. */
  honours?: number
  /** Of an archer. */
  familyName?: string
  givenName?: string

  /** Of a team: its number in its club, 0 for the only one, and its line-up. */
  subTeam?: number
  /** Whether it was composed by name, whatever clubs its archers have. */
  isComposed?: boolean
  members?: Member[]
  /** The last one first. */
  replaced?: Replaced[]
  /** All archers of the club in this event, for the printed results. */
  archers?: TeamArcher[]
}

/** Somebody who has a place at the end, and no qualification. */
export const unqualified = (
  own: Pick<BracketEntrant, 'id' | 'code' | 'clubCode' | 'club' | 'clubName'> & Partial<BracketEntrant>,
): BracketEntrant => ({
  finalRank: 0,
  rank: 0,
  place: 0,
  so: 0,
  irm: 0,
  irmFinal: 0,
  tiebreak: '',
  score: 0,
  gold: 0,
  xnine: 0,
  hits: 0,
  ...own,
})

const ARCHERS = `
  SELECT IndEvent AS event, IndId AS id, IndRank AS \`rank\`, IndSO AS so, IndRankFinal AS finalRank, IndIrmType AS irm,
    IndIrmTypeFinal AS irmFinal, IndTbDecoded AS tiebreak, EnCode AS code, EnFirstName AS familyName,
    EnName AS givenName, COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS club,
    COALESCE(NULLIF(CoNameComplete, ''), CoName, '') AS clubName, COALESCE(QuScore, 0) AS score,
    COALESCE(QuGold, 0) AS gold, COALESCE(QuXnine, 0) AS xnine, COALESCE(QuHits, 0) AS hits,
    COALESCE(QuArrow, 0) AS honours,
    EnIndFEvent <> 1 OR EnStatus > 1 OR NOT EXISTS (
      SELECT 1 FROM EventClass WHERE EcTournament = IndTournament AND EcCode = IndEvent AND EcTeamEvent = 0
        AND EcDivision = EnDivision AND EcClass = EnClass AND EcSubClass IN ('', EnSubClass)) AS withdrawn,
    IndScore, IndGold, IndXnine, IndHits
  FROM Individuals JOIN Entries ON EnId = IndId LEFT JOIN Countries ON CoId = EnCountry
    LEFT JOIN Qualifications ON QuId = EnId
  WHERE IndTournament = ? AND IndEvent IN ? ORDER BY IndRank = 0, IndRank, EnFirstName, EnName`

const TEAMS = `
  SELECT TeEvent AS event, TeCoId AS clubId, TeSubTeam AS subTeam, TeRank AS \`rank\`, TeSO AS so, TeRankFinal AS finalRank,
    TeIrmType AS irm, TeIrmTypeFinal AS irmFinal, TeTbDecoded AS tiebreak, COALESCE(CoCode, '') AS clubCode,
    COALESCE(NULLIF(CoName, ''), CoCode, '') AS club,
    COALESCE(NULLIF(CoNameComplete, ''), NULLIF(CoName, ''), CoCode, '') AS clubName, TeScore AS score,
    TeGold AS gold, TeXnine AS xnine, TeHits AS hits
  FROM Teams LEFT JOIN Countries ON CoId = TeCoId
  WHERE TeTournament = ? AND TeEvent IN ? AND TeFinEvent = 1
  ORDER BY TeRank = 0, TeRank, COALESCE(NULLIF(CoName, ''), CoCode, ''), TeSubTeam`

const MEMBER = `
  EnId AS id, EnFirstName AS familyName, EnName AS givenName, COALESCE(CoCode, '') AS clubCode,
  COALESCE(NULLIF(CoNameComplete, ''), CoName, '') AS clubName`

const IN_FINALS = `
  SELECT TfcEvent AS event, TfcCoId AS team, TfcSubTeam AS subTeam, ${MEMBER}
  FROM TeamFinComponent JOIN Entries ON EnId = TfcId LEFT JOIN Countries ON CoId = EnCountry
  WHERE TfcTournament = ? AND TfcEvent IN ? ORDER BY TfcOrder`

const IN_QUALIFICATION = `
  SELECT TcEvent AS event, TcCoId AS team, TcSubTeam AS subTeam, ${MEMBER}
  FROM TeamComponent JOIN Entries ON EnId = TcId LEFT JOIN Countries ON CoId = EnCountry
  WHERE TcTournament = ? AND TcEvent IN ? AND TcFinEvent = 1 ORDER BY TcOrder`

const REPLACED = `
  SELECT TfclEvent AS event, TfclCoId AS team, TfclSubTeam AS subTeam, TfclIdNext AS comes, TfclTimeStamp AS at, ${MEMBER}
  FROM TeamFinComponentLog JOIN Entries ON EnId = TfclIdPrev LEFT JOIN Countries ON CoId = EnCountry
  WHERE TfclTournament = ? AND TfclEvent IN ? AND TfclIdPrev <> TfclIdNext ORDER BY TfclTimeStamp DESC`

/** The line-up of each team in the finals, or that of the qualification before the draw copied it. */
async function readLineups(db: Database, tournamentId: number, events: readonly FinalsEvent[]) {
  async function read<Row extends Member>(sql: string) {
    const rows = await readByEvent<Row & { team: number; subTeam: number }>(db, sql, tournamentId, events)
    return (event: FinalsEvent) => {
      const teams = groupBy(rows(event), ({ team, subTeam }) => teamKey(team, subTeam))
      return (key: number) => teams.get(key)?.map(({ event, team, subTeam, ...row }) => row)
    }
  }
  const inFinals = await read<Member>(IN_FINALS)
  const inQualification = await read<Member>(IN_QUALIFICATION)
  const whoLeft = await read<Replaced>(REPLACED)
  return (event: FinalsEvent) => {
    const [finalists, qualified, replaced] = [inFinals(event), inQualification(event), whoLeft(event)]
    return (key: number) => ({ members: finalists(key) ?? qualified(key) ?? [], replaced: replaced(key) ?? [] })
  }
}

/** The archers of every team, for which all entries of the competition are read. */
async function readTeamArchers(db: Database, tournamentId: number, events: readonly FinalsEvent[]) {
  const rowsOf = <Row>(sql: string) => readByEvent<Row>(db, sql, tournamentId, events)
  const stored = await rowsOf<EventsRow>(
    'SELECT EvCode AS event, Events.* FROM Events WHERE EvTournament = ? AND EvCode IN ? AND EvTeamEvent = 1',
  )
  const classes = await rowsOf<EventClassRow>(
    'SELECT EcCode AS event, EventClass.* FROM EventClass WHERE EcTournament = ? AND EcCode IN ? AND EcTeamEvent > 0',
  )
  const components = await rowsOf<TeamComponentRow>(`
    SELECT TcEvent AS event, TeamComponent.* FROM TeamComponent
    WHERE TcTournament = ? AND TcEvent IN ? AND TcFinEvent = 1 ORDER BY TcOrder`)
  const names = await db.query<Person & { code: string }>(
    'SELECT EnId AS id, EnCode AS code, EnFirstName AS familyName, EnName AS givenName FROM Entries WHERE EnTournament = ?',
    [tournamentId],
  )
  const people = new Map(names.map((person) => [person.id, person]))
  const entries = await loadRankingEntries(db, tournamentId)
  return (event: FinalsEvent) => {
    const rows = groupBy(components(event), (row) => teamKey(row.TcCoId, row.TcSubTeam))
    const teams = [...rows.values()].map((rows) => ({
      TeCoId: rows[0]!.TcCoId,
      TeSubTeam: rows[0]!.TcSubTeam,
      components: rows.map(({ TcId }) => TcId),
    }))
    const archers = teamArchers(stored(event)[0]!, classes(event), entries, teams)
    return (key: number): TeamArcher[] =>
      (archers.get(key) ?? []).flatMap(({ EnId, score, gold, xnine, counted }) => {
        const person = people.get(EnId)
        return person ? [{ ...person, score, gold, xnine, counted }] : []
      })
  }
}

/** Who stands in the brackets of an event. */
interface Entrants {
  entrants: BracketEntrant[]
  /** Of archers, what of their scores counts in the event. */
  counted?: Map<number, Totals>
}

type TeamRow = Omit<BracketEntrant, 'id' | 'code' | 'withdrawn' | 'place'> & { clubId: number; subTeam: number }

async function readTeams(db: Database, tournamentId: number, events: readonly FinalsEvent[], withArchers: boolean) {
  const teams = await readByEvent<TeamRow>(db, TEAMS, tournamentId, events)
  const composed = await readNamedTeams(db, tournamentId)
  const lineupsIn = await readLineups(db, tournamentId, events)
  const archersIn = withArchers ? await readTeamArchers(db, tournamentId, events) : undefined
  return (event: FinalsEvent): Entrants => {
    const [lineupOf, archersOf] = [lineupsIn(event), archersIn?.(event)]
    const entrants = teams(event).map(({ event, clubId, ...team }) => {
      const id = teamKey(clubId, team.subTeam)
      return {
        id,
        code: team.clubCode,
        ...team,
        withdrawn: false,
        ...lineupOf(id),
        isComposed: composed.includes(clubId),
        ...(archersOf && { archers: archersOf(id) }),
      }
    })
    return { entrants: withPlaces(entrants, event.EvShootOff === 1) }
  }
}

type ArcherRow = Omit<BracketEntrant, 'withdrawn' | 'place'> &
  Pick<IndividualsRow, 'IndScore' | 'IndGold' | 'IndXnine' | 'IndHits'> & { withdrawn: number }

async function readArchers(db: Database, tournamentId: number, events: readonly FinalsEvent[]) {
  const archers = await readByEvent<ArcherRow>(db, ARCHERS, tournamentId, events)
  return (event: FinalsEvent): Entrants => {
    const countsSomeDistances = event.EvLockResults !== 0 || event.EvQualBestOfDistances !== 0
    const countsHonours = event.ToType === BEURSAULT_TYPE
    const counted = new Map<number, Totals>()
    const entrants = archers(event).map((row) => {
      const { event, IndScore, IndGold, IndXnine, IndHits, withdrawn, honours, ...archer } = row
      const some = { score: IndScore, gold: IndGold, xnine: IndXnine, hits: IndHits }
      counted.set(archer.id, countsSomeDistances ? some : archer)
      return { ...archer, ...(countsHonours && { honours }), withdrawn: withdrawn === 1 }
    })
    return { entrants: withPlaces(entrants, event.EvShootOff === 1), counted }
  }
}

/** Reads who stands in the brackets of some events of one kind; those of a classification event are its main event's. */
export const readEntrants = (
  db: Database,
  tournamentId: number,
  team: boolean,
  events: readonly FinalsEvent[],
  /** Of teams, which takes all entries of the competition. */
  withArchers: boolean,
) => (team ? readTeams(db, tournamentId, events, withArchers) : readArchers(db, tournamentId, events))
