import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { EventClassRow, EventsRow, GridsRow, IndividualsRow, TargetsRow, TeamComponentRow } from '../../db/schema'
import { loadRankingEntries } from '../ranking/qualification-ranking.store'
import type { Totals } from '../ranking/ranking'
import { teamKey } from '../ranking/team-key'
import { teamArchers } from '../ranking/teams'
import { type FinalsState, hasResult, type MatchRow, matchesOf, treeOf, windowOf } from './bracket'
import type { StoredBrackets } from './bracket-state'
import { isReordered } from './draw-order'
import { type Key, targetKeypad } from './keypad'
import { STANDARD_PHASES } from './phases'
import { bracketMatchNumbers, type PendingTie, pendingTies } from './seeding'

interface Person {
  familyName: string
  givenName: string
}

/** An archer of a team's club, beside those whose scores count. */
interface TeamArcher extends Person {
  id: number
  code: string
  score: number
  gold: number
  xnine: number
  counted: boolean
}

/** An archer or a team of an event, with its qualification. */
export interface BracketEntrant {
  /** The entry, or the team's key. */
  id: number
  /** In the qualification; once the bracket is drawn, the seed. */
  rank: number
  so: number
  /** 0 for whoever is still in the bracket. */
  finalRank: number
  irm: number
  irmFinal: number
  /** The shoot-off of the qualification, as shown. */
  tiebreak: string
  code: string
  clubCode: string
  club: string
  score: number
  gold: number
  xnine: number
  hits: number
  /** Whether the event has lost this one since the draw; the name stays where it stands. */
  withdrawn: boolean

  /** Of an archer. */
  familyName?: string
  givenName?: string

  /** Of a team: its number in its club, 0 for the only one, and its line-up. */
  subTeam?: number
  members?: Person[]
  /** All archers of the club in this event, for the printed results. */
  archers?: TeamArcher[]
}

/** A bracket below an event: for the losers of one of its rounds, or for the places after its cut. */
export interface ClassificationBracket {
  event: FinalsState['event']
  /** Whether it takes archers who did not qualify, rather than losers. */
  isLevel: boolean
  /** The places that it decides. */
  from: number
  to: number
  /** The slots that say anything; all others of the bracket are empty. */
  finals: MatchRow[]
}

/** All that a screen shows of an event's bracket. */
export interface BracketDetail {
  team: boolean
  event: FinalsState['event']
  locRule: string
  /** The competition's first day. */
  startDate: string
  keypad: Key[]
  /** What is shot at, with the colours of its rings. */
  face: TargetsRow | null
  grids: GridsRow[]
  finals: MatchRow[]
  /** Of a classification event, those of its main event. */
  entrants: BracketEntrant[]
  pendingTies: PendingTie[]
  /** Those below the event, each behind the one whose losers it takes. */
  classification: ClassificationBracket[]
  /** How many matches would lose their result with another draw. */
  shotMatches: number
  /** Whether the qualification has changed since the draw, so that it would seed the bracket otherwise. */
  rankingChanged: boolean
}

const ARCHERS = `
  SELECT IndId AS id, IndRank AS \`rank\`, IndSO AS so, IndRankFinal AS finalRank, IndIrmType AS irm,
    IndIrmTypeFinal AS irmFinal, IndTbDecoded AS tiebreak, EnCode AS code, EnFirstName AS familyName,
    EnName AS givenName, COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS club, COALESCE(QuScore, 0) AS score,
    COALESCE(QuGold, 0) AS gold, COALESCE(QuXnine, 0) AS xnine, COALESCE(QuHits, 0) AS hits,
    EnIndFEvent <> 1 OR EnStatus > 1 OR NOT EXISTS (
      SELECT 1 FROM EventClass WHERE EcTournament = IndTournament AND EcCode = IndEvent AND EcTeamEvent = 0
        AND EcDivision = EnDivision AND EcClass = EnClass AND EcSubClass IN ('', EnSubClass)) AS withdrawn,
    IndScore, IndGold, IndXnine, IndHits
  FROM Individuals JOIN Entries ON EnId = IndId LEFT JOIN Countries ON CoId = EnCountry
    LEFT JOIN Qualifications ON QuId = EnId
  WHERE IndTournament = ? AND IndEvent = ? ORDER BY IndRank = 0, IndRank, EnFirstName, EnName`

const TEAMS = `
  SELECT TeCoId AS clubId, TeSubTeam AS subTeam, TeRank AS \`rank\`, TeSO AS so, TeRankFinal AS finalRank,
    TeIrmType AS irm, TeIrmTypeFinal AS irmFinal, TeTbDecoded AS tiebreak, COALESCE(CoCode, '') AS clubCode,
    COALESCE(NULLIF(CoName, ''), CoCode, '') AS club, TeScore AS score, TeGold AS gold, TeXnine AS xnine, TeHits AS hits
  FROM Teams LEFT JOIN Countries ON CoId = TeCoId
  WHERE TeTournament = ? AND TeEvent = ? AND TeFinEvent = 1
  ORDER BY TeRank = 0, TeRank, COALESCE(NULLIF(CoName, ''), CoCode, ''), TeSubTeam`

interface Member extends Person {
  club: number
  subTeam: number
}

/** The line-up of each team in the finals, or that of the qualification before the draw copied it. */
async function readMembers(db: Database, tournamentId: number, code: string) {
  const members = (table: string, prefix: string, condition = '') =>
    db.query<Member>(
      `SELECT ${prefix}CoId AS club, ${prefix}SubTeam AS subTeam, EnFirstName AS familyName, EnName AS givenName
       FROM ${table} JOIN Entries ON EnId = ${prefix}Id
       WHERE ${prefix}Tournament = ? AND ${prefix}Event = ? ${condition} ORDER BY ${prefix}Order`,
      [tournamentId, code],
    )
  const byTeam = (rows: Member[]) => groupBy(rows, ({ club, subTeam }) => teamKey(club, subTeam))
  const inFinals = byTeam(await members('TeamFinComponent', 'Tfc'))
  const inQualification = byTeam(await members('TeamComponent', 'Tc', 'AND TcFinEvent = 1'))
  return (key: number) =>
    (inFinals.get(key) ?? inQualification.get(key) ?? []).map(({ familyName, givenName }) => ({
      familyName,
      givenName,
    }))
}

/** The archers of every team, for which all entries of the competition are read. */
async function readTeamArchers(db: Database, tournamentId: number, code: string) {
  const [event] = await db.query<EventsRow>(
    'SELECT * FROM Events WHERE EvTournament = ? AND EvCode = ? AND EvTeamEvent = 1',
    [tournamentId, code],
  )
  const classes = await db.query<EventClassRow>(
    'SELECT * FROM EventClass WHERE EcTournament = ? AND EcCode = ? AND EcTeamEvent > 0',
    [tournamentId, code],
  )
  const components = await db.query<TeamComponentRow>(
    'SELECT * FROM TeamComponent WHERE TcTournament = ? AND TcEvent = ? AND TcFinEvent = 1 ORDER BY TcOrder',
    [tournamentId, code],
  )
  const names = await db.query<Person & { id: number; code: string }>(
    'SELECT EnId AS id, EnCode AS code, EnFirstName AS familyName, EnName AS givenName FROM Entries WHERE EnTournament = ?',
    [tournamentId],
  )
  const people = new Map(names.map((person) => [person.id, person]))
  const teams = [...groupBy(components, (row) => teamKey(row.TcCoId, row.TcSubTeam)).values()].map((rows) => ({
    TeCoId: rows[0]!.TcCoId,
    TeSubTeam: rows[0]!.TcSubTeam,
    components: rows.map(({ TcId }) => TcId),
  }))
  const archers = teamArchers(event!, classes, await loadRankingEntries(db, tournamentId), teams)
  return (key: number): TeamArcher[] =>
    (archers.get(key) ?? []).flatMap(({ EnId, score, gold, xnine, counted }) => {
      const person = people.get(EnId)
      return person ? [{ ...person, score, gold, xnine, counted }] : []
    })
}

type TeamRow = Omit<BracketEntrant, 'id' | 'code' | 'withdrawn'> & { clubId: number; subTeam: number }

async function readTeams(db: Database, tournamentId: number, code: string, withArchers: boolean) {
  const teams = await db.query<TeamRow>(TEAMS, [tournamentId, code])
  const membersOf = await readMembers(db, tournamentId, code)
  const archersOf = withArchers ? await readTeamArchers(db, tournamentId, code) : undefined
  return teams.map(({ clubId, ...team }): BracketEntrant => {
    const id = teamKey(clubId, team.subTeam)
    return {
      ...{ id, code: team.clubCode, ...team, withdrawn: false, members: membersOf(id) },
      ...(archersOf && { archers: archersOf(id) }),
    }
  })
}

const saysSomething = (row: MatchRow) =>
  row.FinAthlete !== 0 ||
  row.FinArrowstring !== '' ||
  row.FinScore !== 0 ||
  row.FinSetScore !== 0 ||
  row.FinIrmType !== 0

function classificationOf(state: FinalsState, isLevel: boolean): ClassificationBracket {
  const { event, finals } = state
  const from = event.EvWinnerFinalRank || windowOf(event).first
  return {
    ...{ event, isLevel, from, to: from + event.EvNumQualified - 1 },
    finals: [...finals.values()].filter(saysSomething),
  }
}

const allMatches = (state: FinalsState) => STANDARD_PHASES.flatMap((phase) => matchesOf(state, phase))

/** The brackets that another draw of an event would empty, the event's own first. */
export const drawnTogether = ({ state, main, levels }: StoredBrackets): FinalsState[] =>
  [state, ...(state === main ? levels : [])].flatMap(treeOf)

export const countShot = (brackets: StoredBrackets) =>
  drawnTogether(brackets).flatMap(allMatches).filter(hasResult).length

/** The ties to settle before an event and its levels can be drawn. */
export const tiesOf = ({ main, levels }: StoredBrackets) =>
  pendingTies(
    main.event,
    main.individuals,
    levels.map(({ event }) => event),
  )

type ArcherRow = Omit<BracketEntrant, 'withdrawn'> &
  Pick<IndividualsRow, 'IndScore' | 'IndGold' | 'IndXnine' | 'IndHits'> & { withdrawn: number }

/** The archers of an event, and what of their scores counts in it. */
async function readArchers(db: Database, tournamentId: number, event: FinalsState['event']) {
  const rows = await db.query<ArcherRow>(ARCHERS, [tournamentId, event.EvCode])
  const countsSomeDistances = event.EvLockResults !== 0 || event.EvQualBestOfDistances !== 0
  const counted = new Map<number, Totals>()
  const entrants = rows.map(({ IndScore, IndGold, IndXnine, IndHits, withdrawn, ...archer }): BracketEntrant => {
    const some = { score: IndScore, gold: IndGold, xnine: IndXnine, hits: IndHits }
    counted.set(archer.id, countsSomeDistances ? some : archer)
    return { ...archer, withdrawn: withdrawn === 1 }
  })
  return { entrants, counted }
}

/** Ianseo's codes that leave an archer without a rank. */
const UNRANKED = [10, 15, 20]

function isRankingChanged(
  { state, main }: StoredBrackets,
  entrants: BracketEntrant[],
  counted = new Map<number, Totals>(),
) {
  if (state !== main || !main.event.EvShootOff) return false
  const seeded = entrants.map((one) => ({
    ...one,
    ...counted.get(one.id),
    isGone: one.withdrawn || UNRANKED.includes(one.irm),
  }))
  return isReordered(seeded, { last: windowOf(main.event).last, isRunning: main.event.EvRunning === 1 })
}

/** Shows the brackets as they stand in memory, with the archers or teams in them. */
export async function readDetail(
  db: Database,
  brackets: StoredBrackets,
  /** Of teams, which takes all entries of the competition. */
  withArchers: boolean,
): Promise<BracketDetail> {
  const { competition, state, main, levels } = brackets
  const { team, event, grids, phases, finals, locRule } = state
  const [face] = await db.query<TargetsRow>('SELECT * FROM Targets WHERE TarId = ?', [event.EvFinalTargetType])
  const { entrants, counted } = team
    ? { entrants: await readTeams(db, competition.ToId, main.event.EvCode, withArchers) }
    : await readArchers(db, competition.ToId, main.event)
  const slots = new Set(bracketMatchNumbers(event, grids, phases))
  const isPending = !event.EvShootOff && event.EvFinalFirstPhase > 0 && state === main
  return {
    ...{ team, event, locRule },
    startDate: competition.ToWhenFrom.slice(0, 10),
    keypad: targetKeypad(face),
    face: face ?? null,
    grids: grids.filter(({ GrMatchNo }) => slots.has(GrMatchNo)),
    finals: [...finals.values()],
    entrants,
    pendingTies: isPending ? tiesOf(brackets) : [],
    classification: [
      ...treeOf(state)
        .slice(1)
        .map((below) => classificationOf(below, false)),
      ...(state === main ? levels.flatMap(treeOf).map((level) => classificationOf(level, levels.includes(level))) : []),
    ],
    shotMatches: countShot(brackets),
    rankingChanged: isRankingChanged(brackets, entrants, counted),
  }
}
