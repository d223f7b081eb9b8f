import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { deleteRows, updateRows } from '../../db/statements'
import { codedError } from '../../errors'
import { requireKnownMatches } from '../operations/known-matches'
import { rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { type FinalsState, treeOf, windowOf } from './bracket'
import { countShot, tiesOf } from './bracket-detail'
import { loadState, type StoredBrackets, saveState } from './bracket-state'
import { emptyBracket, type PendingTie, refillBracket, resolveShootOff, type Tiebreak } from './seeding'

export interface Known {
  /** How many matches whoever asks knows to be shot: what would delete more is refused. */
  shotMatches?: number
}

/** The entrants of each tied group in the decided order, by the group's first rank. */
type Order = Readonly<Record<number, readonly number[]>>

export interface Draw extends Known {
  order?: Order
  /** The order is that of a draw that was made elsewhere, and names everybody who was ranked then. */
  isWhole?: boolean
  /** The arrows of the shoot-offs, by entrant. */
  tiebreaks?: Readonly<Record<number, Partial<Tiebreak>>>
}

/** Reads the brackets around an event, changes them and writes them back, one writer at a time. */
export const changeBrackets = <T>(
  db: Database,
  tournamentId: number,
  team: boolean,
  code: string,
  work: (db: Database, brackets: StoredBrackets) => Promise<T>,
) => db.exclusive(async (db) => work(db, await loadState(db, tournamentId, team, code)), rankingLock(tournamentId))

/** Refuses to delete results that whoever asks has not heard of. */
export const requireKnown = (brackets: StoredBrackets, { shotMatches }: Known) =>
  requireKnownMatches(countShot(brackets), shotMatches)

/** The ranks of a draw: whoever shared one gets the place that was decided. */
export const buildShootOffRanks = (order: Order = {}, individuals: FinalsState['individuals']) =>
  new Map(
    Object.entries(order)
      .flatMap(([first, ids]) => ids.map((id, index) => [Number(id), Number(first) + index] as const))
      .filter(([id, rank]) => individuals.has(id) && rank > 0),
  )

/**
 * The ranks of a draw that was made elsewhere. The place of somebody who is gone since goes to the first one who was left
 * out of all brackets, so that all others keep theirs. Behind these, everybody is ranked by what counts here.
 */
function ranksSince(order: Order | undefined, { main, levels }: Pick<StoredBrackets, 'main' | 'levels'>) {
  const { individuals } = main
  const last = Math.max(...[main, ...levels].map(({ event }) => windowOf(event).last))
  const rankHere = (id: number) => individuals.get(id)!.IndRank
  const given = buildShootOffRanks(order, individuals)
  const placed = new Map([...given].map(([id, rank]) => [rank, id]))
  const leftOut = [...given]
    .filter(([id, rank]) => rank > last && rankHere(id))
    .sort(([, one], [, other]) => one - other)
  const come = [...individuals.keys()]
    .filter((id) => rankHere(id) && !given.has(id))
    .sort((one, other) => rankHere(one) - rankHere(other))
  const behind = [...leftOut.map(([id]) => id), ...come]
  const drawn = Array.from({ length: last }, (_, index) => placed.get(index + 1) ?? behind.shift())
  const others = behind.sort((one, other) => rankHere(one) - rankHere(other))
  return new Map([...drawn, ...others].flatMap((id, index) => (id === undefined ? [] : [[id, index + 1] as const])))
}

/** Where everybody has entered a bracket: the slots of later rounds have lower numbers. */
function seatsIn({ finals }: FinalsState): string {
  const slots = [...finals.values()].filter(({ FinAthlete }) => FinAthlete)
  const rising = slots.toSorted((one, other) => one.FinMatchNo - other.FinMatchNo)
  const seats = new Map(rising.map(({ FinAthlete, FinMatchNo }) => [FinAthlete, FinMatchNo]))
  return [...seats].map(String).sort().join()
}

/** Whether a draw would bring everybody where he stands already. */
function isDrawnSo({ main, levels }: StoredBrackets, ranks: ReadonlyMap<number, number>): boolean {
  const [again, ...others] = structuredClone([main, ...levels]) as [FinalsState, ...FinalsState[]]
  if (!main.event.EvShootOff || !resolveShootOff(again, ranks, new Map(), others)) return false
  return [main, ...levels].map(seatsIn).join('|') === [again, ...others].map(seatsIn).join('|')
}

const readTiebreaks = (tiebreaks: Draw['tiebreaks'] = {}) =>
  new Map(
    Object.entries(tiebreaks).map(([id, { arrows = '', closest }]) => [
      Number(id),
      { arrows: String(arrows), closest: Number(closest) ? 1 : 0 },
    ]),
  )

/** Besides the matches, what another start of an event takes back. */
export function takeBack({ competition: { ToId }, state, main }: StoredBrackets): Statement[] {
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
export function startOver({ state, main, levels }: StoredBrackets) {
  if (state !== main && main.event.EvShootOff) return refillBracket(state)
  for (const bracket of state === main ? [main, ...levels] : [state]) emptyBracket(bracket)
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
  {
    order,
    isWhole,
    tiebreaks,
    ...known
  }: Omit<Draw, 'order'> & { order?: Order | ((ties: readonly PendingTie[]) => Order) },
) =>
  changeBrackets(db, tournamentId, team, code, async (db, before) => {
    if (before.state !== before.main) {
      throw codedError('BRACKET_NOT_READY', 'This event is drawn together with the one above it.', { status: 409 })
    }
    // Drawn in the same way on a linked computer: what was shot here since stands, unless that was to be cleared there.
    const isFirst = isWhole && !known.shotMatches && typeof order !== 'function'
    const isSame = isFirst && isDrawnSo(before, ranksSince(order, before))
    if (isSame && countShot(before)) return before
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
    const ranks = isWhole ? ranksSince(decided, brackets) : buildShootOffRanks(decided, main.individuals)
    if (!resolveShootOff(main, ranks, readTiebreaks(tiebreaks), levels)) {
      const message = 'Every place in the bracket must go to exactly one archer.'
      throw codedError('SHOOTOFF_UNRESOLVED', message, { status: 409 })
    }
    // So does who has come into a team.
    await saveState(db, brackets, team && !isSame ? copyLineups(brackets) : [])
    // Behind the brackets, equal ones share a rank.
    await recomputeQualificationRanking(db, tournamentId)
    return brackets
  })
