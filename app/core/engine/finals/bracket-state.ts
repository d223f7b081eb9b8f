import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { rowOf } from '../../db/rows'
import type { GridsRow, PhasesRow, TeamsRow, TournamentRow } from '../../db/schema'
import { Finals } from '../../db/schema/finals'
import { TeamFinals } from '../../db/schema/teams'
import { deleteRows, insertRows, type RowValues, updateRows } from '../../db/statements'
import { notFound } from '../../errors'
import { subOf, teamKey, teamOf } from '../ranking/team-key'
import { descendantsOf } from '../rules/classification-events'
import { isSameCode } from '../rules/codes'
import {
  emptyFinalsRow,
  type FinalsEvent,
  type FinalsState,
  isLevel,
  type MatchRow,
  type RankingRow,
  treeOf,
} from './bracket'
import { readByEvent } from './event-rows'
import { bracketMatchNumbers } from './seeding'

/** The columns of a match, in both of its tables behind their own prefix. */
const MATCH_COLS = [
  ...(['Score', 'SetScore', 'SetPoints', 'SetPointsByEnd', 'WinnerSet', 'Tie', 'Arrowstring', 'Tiebreak'] as const),
  ...(['TbClosest', 'TbDecoded', 'WinLose', 'IrmType', 'Golds', 'XNines', 'Coach', 'Status', 'Confirmed'] as const),
]
const SHOWN_COLS = [...MATCH_COLS, 'DateTime']
/** The columns of an archer or a team that a bracket changes. */
const RANK_COLS = ['Rank', 'RankFinal', 'TieBreak', 'TbClosest', 'TbDecoded'] as const
const READ_COLS = [...RANK_COLS, 'SO', 'IrmType', 'IrmTypeFinal']

/** In memory, both kinds of events have the columns of the first. */
const aliased = (columns: readonly string[], from: string, to: string) =>
  columns.map((column) => `${from}${column} AS ${to}${column}`).join(', ')
/** A team as `teamKey` makes it. */
const keyIn = (club: string, subTeam: string) => `CASE WHEN ${club} = 0 THEN 0 ELSE ${club} * 1000 + ${subTeam} END`

const KINDS = [
  {
    matches: `SELECT FinEvent AS event, FinMatchNo, FinAthlete, ${aliased(SHOWN_COLS, 'Fin', 'Fin')}
      FROM Finals WHERE FinTournament = ? AND FinEvent IN ?`,
    ranking: `SELECT IndEvent AS event, IndId AS id, ${aliased(READ_COLS, 'Ind', 'Ind')}
      FROM Individuals WHERE IndTournament = ? AND IndEvent IN ?`,
  },
  {
    matches: `SELECT TfEvent AS event, TfMatchNo AS FinMatchNo, ${keyIn('TfTeam', 'TfSubTeam')} AS FinAthlete,
      ${aliased(SHOWN_COLS, 'Tf', 'Fin')} FROM TeamFinals WHERE TfTournament = ? AND TfEvent IN ?`,
    ranking: `SELECT TeEvent AS event, ${keyIn('TeCoId', 'TeSubTeam')} AS id, ${aliased(READ_COLS, 'Te', 'Ind')}
      FROM Teams WHERE TeTournament = ? AND TeEvent IN ? AND TeFinEvent = 1`,
  },
] as const

const EVENT_COLUMNS = [
  ...['EvCode', 'EvEventName', 'EvProgr', 'EvFinalTargetType', 'EvTeamEvent', 'EvMixedTeam', 'EvMatchMode'],
  ...['EvMatchArrowsNo', 'EvElimEnds', 'EvElimArrows', 'EvElimSO', 'EvFinEnds', 'EvFinArrows', 'EvFinSO'],
  ...['EvCheckGolds', 'EvCheckXNines', 'EvGoldsChars', 'EvXNineChars', 'EvFinalFirstPhase', 'EvNumQualified'],
  ...['EvFirstQualified', 'EvWinnerFinalRank', 'EvElimType', 'EvElim1', 'EvElim2', 'EvCodeParent', 'EvShootOff'],
  ...['EvRunning', 'EvLockResults', 'EvQualBestOfDistances'],
]

/** The competition as its brackets see it. */
type Competition = Pick<TournamentRow, 'ToId' | 'ToLocRule' | 'ToCategory' | 'ToWhenFrom'>

/** All brackets in which an event's archers may stand, as one operation reads, changes and writes them. */
export interface StoredBrackets {
  competition: Competition
  /** Of the event that was asked for. */
  state: FinalsState
  /** The main event, whose archers all of them rank. */
  main: FinalsState
  /** Brackets of their own for the places after the main event's cut, drawn together with it. */
  levels: FinalsState[]
  stored: {
    events: Map<FinalsState, { isDrawn: number; finals: Map<number, MatchRow> }>
    individuals: Map<number, RankingRow>
  }
}

const copyOf = <Row extends object>(rows: ReadonlyMap<number, Row>) =>
  new Map([...rows].map(([key, row]) => [key, { ...row }]))

const readEvents = (db: Database, { ToId }: Competition, team: boolean) =>
  db.query<FinalsEvent>(
    `SELECT ${EVENT_COLUMNS.join(', ')}, ToType, COALESCE(TarStars, '') AS TarStars,
       COALESCE(NULLIF(EvGoldsChars, ''), ToGoldsChars) AS GoldChars,
       COALESCE(NULLIF(EvXNineChars, ''), ToXNineChars) AS XNineChars
     FROM Events JOIN Tournament ON ToId = EvTournament LEFT JOIN Targets ON TarId = EvFinalTargetType
     WHERE EvTournament = ? AND EvTeamEvent = ? ORDER BY EvProgr, EvCode`,
    [ToId, team ? 1 : 0],
  )

/** The brackets of a main event and of those below it, as they are stored. */
function buildFamily(family: readonly FinalsEvent[], stateOf: (event: FinalsEvent) => FinalsState) {
  const states = new Map<FinalsEvent, FinalsState>()
  const levels: FinalsState[] = []
  for (const event of family) {
    const state = stateOf(event)
    states.set(event, state)
    const above = [...states.values()].find(
      (other) => other !== state && isSameCode(other.event.EvCode, event.EvCodeParent),
    )
    if (!above) continue
    if (isLevel(event, above.event)) {
      levels.push(state)
      continue
    }
    state.above = above
    above.below.push(state)
  }

  const all = [...states.values()]
  const main = all[0]!
  const stored = {
    events: new Map(all.map((state) => [state, { isDrawn: state.event.EvShootOff, finals: copyOf(state.finals) }])),
    individuals: copyOf(main.individuals),
  }
  // A classification event has no matches until somebody comes into one.
  for (const { above, event, finals, grids, phases } of all) {
    if (!above || finals.size) continue
    for (const matchNo of bracketMatchNumbers(event, grids, phases)) finals.set(matchNo, emptyFinalsRow(matchNo))
  }
  return { states, main, levels, stored }
}

/** The rounds at which the brackets of a competition can start. */
export const readPhases = (db: Database, { ToLocRule }: Pick<TournamentRow, 'ToLocRule'>) =>
  db.query<PhasesRow>("SELECT * FROM Phases WHERE PhRuleSets IN ('', ?)", [ToLocRule])

/** Reads the brackets around the named event, or around each of a kind in their order. */
export async function loadStates(
  db: Database,
  tournamentId: number,
  team: boolean,
  code?: string,
): Promise<StoredBrackets[]> {
  const [competition] = await db.query<Competition>(
    'SELECT ToId, ToLocRule, ToCategory, ToWhenFrom FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  if (!competition) throw notFound('Tournament not found')
  const events = await readEvents(db, competition, team)
  const asked = code === undefined ? events : events.filter(({ EvCode }) => isSameCode(EvCode, code)).slice(0, 1)
  if (!asked.length) return []

  const mainOf = new Map(asked.map((event) => [event, mainEventOf(event, events)]))
  const families = [...new Set(mainOf.values())].map((main) => [main, ...descendantsOf(main, events)])
  const { matches, ranking } = KINDS[team ? 1 : 0]
  const mains = families.map(([main]) => main!)
  const finalsOf = await readByEvent<MatchRow>(db, matches, tournamentId, families.flat())
  const rankedIn = await readByEvent<RankingRow & { id: number }>(db, ranking, tournamentId, mains)
  const grids = await db.query<GridsRow>('SELECT * FROM Grids ORDER BY GrMatchNo')
  const phases = await readPhases(db, competition)

  const built = new Map(
    families.map((family) => {
      const main = family[0]!
      const individuals = new Map(rankedIn(main).map(({ event, id, ...row }) => [id, row as RankingRow]))
      const stateOf = (event: FinalsEvent): FinalsState => ({
        team,
        event,
        grids,
        phases,
        individuals,
        below: [],
        finals: new Map(finalsOf(event).map(({ event, ...row }) => [row.FinMatchNo, row as MatchRow])),
        locRule: competition.ToLocRule,
        toCategory: competition.ToCategory,
      })
      return [main, buildFamily(family, stateOf)]
    }),
  )
  return asked.map((event) => {
    const { states, ...family } = built.get(mainOf.get(event)!)!
    return { competition, state: states.get(event)!, ...family }
  })
}

/** Reads the brackets around an event. */
export async function loadState(db: Database, tournamentId: number, team: boolean, code: string) {
  const [brackets] = await loadStates(db, tournamentId, team, code)
  if (!brackets) throw notFound(`Event ${code} not found`)
  return brackets
}

/** The event at the top, whose archers an event ranks; a circle of events has none, and each stands for itself. */
function mainEventOf(event: FinalsEvent, events: readonly FinalsEvent[]): FinalsEvent {
  let main = event
  for (let step = 0; step < 10; step++) {
    const above = events.find(({ EvCode }) => isSameCode(EvCode, main.EvCodeParent))
    if (!above) return main
    main = above
  }
  return event
}

type Renamed = readonly (readonly [name: string, column: string])[]

const renamed = (columns: readonly string[], from: string, to: string): Renamed =>
  columns.map((column) => [from + column, to + column])

/** What is not as it was stored, under the names of its table; nothing where all is. */
function changesOf(row: object, stored: object, columns: Renamed): RowValues | undefined {
  const [now, before] = [row as RowValues, stored as RowValues]
  let changes: RowValues | undefined
  for (const [name, column] of columns) {
    if (now[name] === before[name]) continue
    changes ??= {}
    changes[column] = now[name]!
  }
  return changes
}

const TABLES = [
  {
    matches: 'Finals',
    ranking: 'Individuals',
    prefix: 'Fin',
    matchColumns: renamed(['Athlete', ...MATCH_COLS], 'Fin', 'Fin'),
    rankColumns: renamed(RANK_COLS, 'Ind', 'Ind'),
  },
  {
    matches: 'TeamFinals',
    ranking: 'Teams',
    prefix: 'Tf',
    matchColumns: renamed(['Athlete', ...MATCH_COLS], 'Fin', 'Tf'),
    rankColumns: renamed(RANK_COLS, 'Ind', 'Te'),
  },
] as const

/** A team has a club and a number there where an archer has one. */
function asTeam({ TfAthlete, ...row }: RowValues): RowValues {
  const key = Number(TfAthlete)
  return TfAthlete === undefined ? row : { ...row, TfTeam: teamOf(key), TfSubTeam: subOf(key) }
}

/** What changes in a match without any result. */
const NO_RESULT = new Set(
  ['Athlete', 'Coach', 'Status', 'Confirmed'].flatMap((column) => [`Fin${column}`, `Tf${column}`]),
)

/** What brings an event's stored matches in line with its bracket. */
function matchChanges({ competition: { ToId }, stored }: StoredBrackets, state: FinalsState): Statement[] {
  const { team, event, finals, above } = state
  const before = stored.events.get(state)!.finals
  // A classification event has no matches before somebody comes into one.
  const hasMatches = !above || event.EvShootOff === 1
  if (!hasMatches && !before.size) return []

  const { matches, prefix, matchColumns } = TABLES[Number(team)]!
  const ofEvent = { [`${prefix}Event`]: event.EvCode, [`${prefix}Tournament`]: ToId }
  const keyOf = (matchNo: number) => ({ ...ofEvent, [`${prefix}MatchNo`]: matchNo })
  const stamp = { [`${prefix}DateTime`]: localSqlDateTime() }
  const added: RowValues[] = []
  const updates: Statement[] = []
  for (const [matchNo, row] of finals) {
    const old = before.get(matchNo)
    const changes = changesOf(row, old ?? {}, matchColumns)
    if (!changes) continue
    // The announcer knows by it which results are new.
    const isResult = !old || Object.keys(changes).some((column) => !NO_RESULT.has(column))
    const values = { ...(team ? asTeam(changes) : changes), ...(isResult && stamp) }
    if (old) updates.push(updateRows(matches, values, keyOf(matchNo)))
    else added.push({ ...keyOf(matchNo), ...values })
  }
  if (!hasMatches) return updates.length ? [deleteRows(matches, ofEvent)] : []
  const gone = [...before.keys()].filter((matchNo) => !finals.has(matchNo))
  const whole = added.map((row) => (team ? rowOf(TeamFinals, row) : rowOf(Finals, row)))
  return [...gone.map((matchNo) => deleteRows(matches, keyOf(matchNo))), ...updates, ...insertRows(matches, whole)]
}

/** What brings the ranks of the main event's archers in line with its brackets. */
function rankChanges({ competition: { ToId }, main, stored }: StoredBrackets): Statement[] {
  const { team, event, individuals } = main
  const { ranking, rankColumns } = TABLES[Number(team)]!
  return [...individuals].flatMap(([id, row]) => {
    const changes = changesOf(row, stored.individuals.get(id)!, rankColumns)
    if (!changes) return []
    const key: RowValues = team
      ? { TeTournament: ToId, TeEvent: event.EvCode, TeFinEvent: 1, TeCoId: teamOf(id), TeSubTeam: subOf(id) }
      : { IndTournament: ToId, IndEvent: event.EvCode, IndId: id }
    return [updateRows(ranking, changes, key)]
  })
}

const drawChanges = ({ competition, stored }: StoredBrackets, state: FinalsState): Statement[] => {
  const { EvShootOff, EvCode, EvTeamEvent } = state.event
  if (EvShootOff === stored.events.get(state)!.isDrawn) return []
  return [updateRows('Events', { EvShootOff }, { EvTournament: competition.ToId, EvCode, EvTeamEvent })]
}

/** Ianseo knows the teams of a classification event by rows of their own, like those of the main event. */
async function teamsFor(db: Database, { competition: { ToId }, main }: StoredBrackets, states: readonly FinalsState[]) {
  const teams = await db.query<TeamsRow>('SELECT * FROM Teams WHERE TeTournament = ? AND TeFinEvent = 1', [ToId])
  const known = new Set(teams.map((row) => `${row.TeEvent}|${teamKey(row.TeCoId, row.TeSubTeam)}`))
  const mainTeams = teams.filter(({ TeEvent }) => TeEvent === main.event.EvCode)
  const missing = states.flatMap(({ event, finals }) => {
    const entrants = new Set([...finals.values()].map(({ FinAthlete }) => FinAthlete))
    return mainTeams
      .filter((row) => entrants.has(teamKey(row.TeCoId, row.TeSubTeam)))
      .map((row) => ({ ...row, TeEvent: event.EvCode }))
      .filter((row) => !known.has(`${row.TeEvent}|${teamKey(row.TeCoId, row.TeSubTeam)}`))
  })
  return insertRows('Teams', missing)
}

/** Writes what has changed since the brackets were read, together with `others`. */
export async function saveState(db: Database, brackets: StoredBrackets, others: readonly Statement[] = []) {
  const { main, levels } = brackets
  const states = [main, ...levels].flatMap(treeOf)
  const changed = states.filter((state) => state !== main && state.event.EvShootOff)
  const statements = [
    ...states.flatMap((state) => [...matchChanges(brackets, state), ...drawChanges(brackets, state)]),
    ...rankChanges(brackets),
    ...(main.team && changed.length ? await teamsFor(db, brackets, changed) : []),
    ...others,
  ]
  if (statements.length) await db.transaction(statements)
}
