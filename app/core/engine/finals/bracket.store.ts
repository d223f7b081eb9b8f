import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { EventsRow } from '../../db/schema'
import { deleteRows, updateRows } from '../../db/statements'
import { badRequest, codedError } from '../../errors'
import { loadCompetition, rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { rerank } from '../ranking/reranking'
import { isSameCode } from '../rules/codes'
import { dropLostRounds } from '../rules/event-rows'
import { type FinalsState, matchAt, treeOf, windowOf } from './bracket'
import { type BracketDetail, countShot, readDetail, tiesOf } from './bracket-detail'
import { type BracketSummary, listBrackets } from './bracket-list'
import { loadState, type StoredBrackets, saveState } from './bracket-state'
import { followCut } from './finals-groups'
import { enterMatch, entryOf, holds, type MatchEntry } from './match-entry'
import { numQualifiedByPhase } from './phases'
import { emptyBracket, type PendingTie, refillBracket, resolveShootOff, type Tiebreak } from './seeding'

/** How many matches the page knew to be shot: a draw that would delete more is refused. */
interface Known {
  shotMatches?: number
  /** Whether a team's archers are answered with it, for which all entries are read. */
  archers?: boolean
}

/** The entrants of each tied group in the decided order, by the group's first rank. */
type Order = Readonly<Record<number, readonly number[]>>

interface Draw extends Known {
  order?: Order
  /** The arrows of the shoot-offs, by entrant. */
  tiebreaks?: Readonly<Record<number, Partial<Tiebreak>>>
}

interface EnteredMatch extends MatchEntry, Pick<Known, 'archers'> {
  /** What stood there before, as the match was shown. */
  was?: MatchEntry
}

/** Refuses to delete results that whoever asks has not heard of. */
function requireKnown(brackets: StoredBrackets, { shotMatches }: Known) {
  const shot = countShot(brackets)
  if (shotMatches === undefined || shot <= shotMatches) return
  throw codedError('MATCHES_SHOT', 'errors.MATCHES_SHOT', { status: 409, stored: { shotMatches: shot } })
}

/** Refuses to overwrite a score that whoever enters one has not seen. One that is stored already may come again. */
function requireSeenMatch({ state }: StoredBrackets, matchNo: number, { was, ...entry }: EnteredMatch) {
  const match = matchAt(state, matchNo)
  if (!was || !match || holds(state, match, was) || holds(state, match, entry)) return
  throw codedError('SCORE_CHANGED', 'errors.SCORE_CHANGED', { status: 409, stored: entryOf(state, match) })
}

/** The ranks of a draw: whoever shared one gets the place that was decided. */
export const buildShootOffRanks = (order: Order = {}, individuals: FinalsState['individuals']) =>
  new Map(
    Object.entries(order)
      .flatMap(([first, ids]) => ids.map((id, index) => [Number(id), Number(first) + index] as const))
      .filter(([id]) => individuals.has(id)),
  )

const readTiebreaks = (tiebreaks: Draw['tiebreaks'] = {}) =>
  new Map(
    Object.entries(tiebreaks).map(([id, { arrows = '', closest }]) => [
      Number(id),
      { arrows: String(arrows), closest: Number(closest) ? 1 : 0 },
    ]),
  )

/** Besides the matches, what another start of an event takes back. */
function takeBack({ competition: { ToId }, state, main }: StoredBrackets): Statement[] {
  const { team, event } = state
  const { EvCode, EvTeamEvent } = event
  const below = treeOf(state).slice(1)
  return [
    updateRows('Events', { EvE1ShootOff: 0, EvE2ShootOff: 0 }, { EvTournament: ToId, EvCode, EvTeamEvent }),
    ...(team && state === main
      ? [updateRows('Teams', { TeFinal: 0 }, { TeTournament: ToId, TeEvent: EvCode, TeFinEvent: 1 })]
      : []),
    ...(team
      ? below.map(({ event }) => deleteRows('Teams', { TeTournament: ToId, TeEvent: event.EvCode, TeFinEvent: 1 }))
      : []),
  ]
}

/** Copies the line-ups of the teams that qualified, which substitutions change from then on. */
const copyLineups = ({ competition: { ToId }, main: { event } }: StoredBrackets): Statement[] => {
  const { first, last } = windowOf(event)
  return [
    deleteRows('TeamFinComponent', { TfcTournament: ToId, TfcEvent: event.EvCode }),
    {
      sql: `INSERT INTO TeamFinComponent
          (TfcCoId, TfcSubTeam, TfcTournament, TfcEvent, TfcId, TfcOrder, TfcIrmType, TfcTimeStamp)
        SELECT TcCoId, TcSubTeam, TcTournament, TcEvent, TcId, TcOrder, 0, ?
        FROM TeamComponent JOIN Teams ON TeCoId = TcCoId AND TeSubTeam = TcSubTeam AND TeTournament = TcTournament
          AND TeEvent = TcEvent AND TeFinEvent = TcFinEvent
        WHERE TcTournament = ? AND TcEvent = ? AND TcFinEvent = 1 AND TeRank BETWEEN ? AND ?`,
      params: [localSqlDateTime(), ToId, event.EvCode, first, last],
    },
  ]
}

/** Takes an event's draw back; one that takes its archers from above gets them again. */
function startOver({ state, main, levels }: StoredBrackets) {
  if (state !== main && main.event.EvShootOff) return refillBracket(state)
  for (const bracket of state === main ? [main, ...levels] : [state]) emptyBracket(bracket)
}

/**
 * Ranks the events that wait for their draw, since Ianseo may have changed scores. All others keep the ranks that they
 * were drawn from.
 */
async function rankWaiting(db: Database, tournamentId: number, team: boolean, code?: string) {
  const condition = 'EvTournament = ? AND EvTeamEvent = ? AND EvShootOff = 0 AND EvFinalFirstPhase > 0'
  const waiting = await db.query<Pick<EventsRow, 'EvCode'>>(
    `SELECT EvCode FROM Events WHERE ${condition} AND EvCodeParent = ''`,
    [tournamentId, Number(team)],
  )
  const codes = waiting.map(({ EvCode }) => EvCode).filter((each) => code === undefined || isSameCode(each, code))
  if (!codes.length) return
  async function changes(db: Database) {
    const competition = await loadCompetition(db, tournamentId)
    if (!competition) return []
    const { events, eventClasses, individuals, teams, components } = competition
    const isOf = (event: string, isTeam: boolean) => isTeam === team && codes.includes(event)
    return rerank({
      ...competition,
      events: events.filter((row) => isOf(row.EvCode, row.EvTeamEvent > 0)),
      eventClasses: eventClasses.filter((row) => isOf(row.EcCode, row.EcTeamEvent > 0)),
      individuals: individuals.filter((row) => isOf(row.IndEvent, false)),
      teams: teams.filter((row) => isOf(row.TeEvent, true)),
      components: components.filter((row) => isOf(row.TcEvent, true)),
    })
  }
  if (!(await changes(db)).length) return
  await db.exclusive(async (db) => db.transaction(await changes(db)), rankingLock(tournamentId))
}

/**
 * Draws an event with its levels from fresh ranks. `order` decides the ties, or tells how once it is known which there
 * are.
 */
export const drawBrackets = (
  db: Database,
  tournamentId: number,
  team: boolean,
  code: string,
  { order, tiebreaks, ...known }: Omit<Draw, 'order'> & { order?: Order | ((ties: readonly PendingTie[]) => Order) },
) =>
  db.exclusive(async (db) => {
    const before = await loadState(db, tournamentId, team, code)
    if (before.state !== before.main) {
      throw codedError('BRACKET_NOT_READY', 'This event is drawn together with the one above it.', { status: 409 })
    }
    requireKnown(before, known)
    // A drawn event keeps its ranks.
    if (before.main.event.EvShootOff) {
      startOver(before)
      await saveState(db, before, takeBack(before))
    }
    await recomputeQualificationRanking(db, tournamentId)
    const brackets = await loadState(db, tournamentId, team, code)
    const { main, levels } = brackets
    const decided = typeof order === 'function' ? order(tiesOf(brackets)) : order
    if (!resolveShootOff(main, buildShootOffRanks(decided, main.individuals), readTiebreaks(tiebreaks), levels)) {
      const message = 'Every place in the bracket must go to exactly one archer.'
      throw codedError('SHOOTOFF_UNRESOLVED', message, { status: 409 })
    }
    await saveState(db, brackets, team ? copyLineups(brackets) : [])
    return brackets
  }, rankingLock(tournamentId))

/** The brackets of a competition's events: those of archers, or those of teams. */
export function createBracketStore(db: Database, { team = false }: { team?: boolean } = {}) {
  const read = async (db: Database, tournamentId: number, code: string, archers = true) =>
    readDetail(db, await loadState(db, tournamentId, team, code), archers)

  /** Changes an event's brackets, one writer at a time: whoever reads them here knows what all others have entered. */
  async function change(
    tournamentId: number,
    code: string,
    work: (db: Database, brackets: StoredBrackets) => Promise<void>,
  ) {
    const run = async (db: Database) => work(db, await loadState(db, tournamentId, team, code))
    await db.exclusive(run, rankingLock(tournamentId))
  }

  return {
    /** Lists the events in their order, with what each waits for. */
    async overview(tournamentId: number): Promise<{ events: BracketSummary[] }> {
      await rankWaiting(db, tournamentId, team)
      return { events: await listBrackets(db, tournamentId, team) }
    },

    /** Reads an event with its bracket, its archers or teams, and its ties. */
    async detail(tournamentId: number, code: string, { archers }: Pick<Known, 'archers'> = {}): Promise<BracketDetail> {
      await rankWaiting(db, tournamentId, team, code)
      return read(db, tournamentId, code, archers)
    },

    /** Sets from which round on an event has matches, 0 for none, and takes its draw back. */
    async setPhase(tournamentId: number, code: string, { phase, archers, ...known }: Known & { phase: number }) {
      await change(tournamentId, code, async (db, brackets) => {
        const { competition, state, main, levels } = brackets
        const { event, phases, individuals } = state
        const numQualified = numQualifiedByPhase(phase)
        if (event.EvFinalFirstPhase === phase && event.EvNumQualified === numQualified) return
        const isOffered = phases.some(({ PhId, PhIndTeam }) => PhId === phase && PhIndTeam & (2 ** event.EvTeamEvent))
        if (phase && !isOffered) throw badRequest('This kind of event has no bracket of that size')
        requireKnown(brackets, known)

        const { last: lastBefore } = windowOf(event)
        Object.assign(event, { EvFinalFirstPhase: phase, EvNumQualified: numQualified })
        const { first, last } = windowOf(event)
        for (const row of individuals.values()) {
          if (team || (row.IndRankFinal >= first && row.IndRankFinal <= last)) row.IndRankFinal = 0
        }
        startOver(brackets)
        const key = { EvTournament: competition.ToId, EvCode: event.EvCode, EvTeamEvent: event.EvTeamEvent }
        await dropLostRounds(db, { ...key, EvFinalFirstPhase: phase })
        await saveState(db, brackets, [
          updateRows('Events', { EvFinalFirstPhase: phase, EvNumQualified: numQualified }, key),
          ...(state === main ? levels : []).flatMap((level) => {
            const places = followCut(event, level.event, last - lastBefore)
            const { EvCode } = level.event
            return Object.keys(places).length ? [updateRows('Events', places, { ...key, EvCode })] : []
          }),
          ...takeBack(brackets),
        ])
        await recomputeQualificationRanking(db, tournamentId)
      })
      return read(db, tournamentId, code, archers)
    },

    /** Settles the ties and draws the bracket. */
    async shootOff(tournamentId: number, code: string, { archers, ...draw }: Draw = {}) {
      await drawBrackets(db, tournamentId, team, code, draw)
      return read(db, tournamentId, code, archers)
    },

    /** Takes the draw back, with every result. */
    async reset(tournamentId: number, code: string, { archers, ...known }: Known = {}) {
      await change(tournamentId, code, async (db, brackets) => {
        const { state, main, competition } = brackets
        requireKnown(brackets, known)
        if (state === main) for (const row of state.individuals.values()) row.IndRankFinal = 0
        startOver(brackets)
        const lineups = { TfcTournament: competition.ToId, TfcEvent: state.event.EvCode }
        await saveState(db, brackets, [
          ...takeBack(brackets),
          ...(team && state === main ? [deleteRows('TeamFinComponent', lineups)] : []),
        ])
        await recomputeQualificationRanking(db, tournamentId)
      })
      return read(db, tournamentId, code, archers)
    },

    /** Enters a match, or corrects it: whoever wins it goes on, and so do the losers who play for their places. */
    async enterMatch(
      tournamentId: number,
      code: string,
      matchNo: number,
      { archers, ...entry }: EnteredMatch,
      { requireDrawn = true }: { requireDrawn?: boolean } = {},
    ) {
      let entered: StoredBrackets | undefined
      await change(tournamentId, code, async (db, brackets) => {
        const { state } = brackets
        if (requireDrawn && !state.event.EvShootOff) {
          throw codedError('BRACKET_NOT_READY', 'The bracket has not been drawn yet.', { status: 409 })
        }
        requireSeenMatch(brackets, matchNo, entry)
        if (!enterMatch(state, matchNo, entry)) {
          throw codedError('MATCH_BYE', 'This match is a bye.', { status: 409 })
        }
        await saveState(db, brackets)
        entered = brackets
      })
      return readDetail(db, entered!, archers ?? true)
    },
  }
}
export type BracketStore = ReturnType<typeof createBracketStore>
