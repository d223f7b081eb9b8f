import type { Database } from '../../db/database'
import type { GridsRow, TargetsRow } from '../../db/schema'
import { placeholders } from '../../db/statements'
import { archerName } from '../names'
import { losesRank } from '../ranking/irm'
import type { Totals } from '../ranking/ranking'
import { readUnfinished } from '../results/unfinished'
import { type FinalsState, hasResult, type MatchRow, matchesOf, treeOf, windowOf } from './bracket'
import type { StoredBrackets } from './bracket-state'
import { isReordered } from './draw-order'
import { type BracketEntrant, readEntrants } from './entrants'
import { type Key, targetKeypad } from './keypad'
import { STANDARD_PHASES } from './phases'
import { bracketMatchNumbers, type PendingTie, pendingTies } from './seeding'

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

/** An event's matches with whoever stands in them. */
export interface EventBracket {
  team: boolean
  event: FinalsState['event']
  keypad: Key[]
  finals: MatchRow[]
  /** Of a classification event, those of its main event. */
  entrants: BracketEntrant[]
  pendingTies: PendingTie[]
}

/** All that a screen shows of an event's bracket. */
export interface BracketDetail extends EventBracket {
  locRule: string
  /** The competition's first day. */
  startDate: string
  /** What is shot at, with the colours of its rings. */
  face: TargetsRow | null
  grids: GridsRow[]
  /** Those below the event, each behind the one whose losers it takes. */
  classification: ClassificationBracket[]
  /** How many matches would lose their result with another draw. */
  shotMatches: number
  /** Whether the qualification has changed since the draw, so that it would seed the bracket otherwise. */
  rankingChanged: boolean
  /** Before the draw, the names of the archers who still lack a score of the qualification. */
  unfinished: string[]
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
    event,
    isLevel,
    from,
    to: from + event.EvNumQualified - 1,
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

function isRankingChanged(
  { state, main }: StoredBrackets,
  entrants: BracketEntrant[],
  counted = new Map<number, Totals>(),
) {
  if (state !== main || !main.event.EvShootOff) return false
  const inBracket = new Set([...main.finals.values()].map(({ FinAthlete }) => FinAthlete))
  const seeded = entrants.map((one) => ({
    ...one,
    ...counted.get(one.id),
    isGone: one.withdrawn || losesRank(one.irm),
    isPlaced: inBracket.has(one.id),
  }))
  return isReordered(seeded, { ...windowOf(main.event), isRunning: main.event.EvRunning === 1 })
}

/** Reads who stands in the brackets of some events of one kind, and with what they are shot. */
async function readAround(db: Database, all: readonly StoredBrackets[], withArchers: boolean) {
  const [{ competition, state }] = all as [StoredBrackets]
  const mains = [...new Set(all.map(({ main }) => main.event))]
  const entrantsOf = await readEntrants(db, competition.ToId, state.team, mains, withArchers)
  const types = [...new Set(all.map(({ state }) => state.event.EvFinalTargetType))]
  const faces = await db.query<TargetsRow>(`SELECT * FROM Targets WHERE TarId IN (${placeholders(types)})`, types)
  const entrants = new Map(mains.map((event) => [event, entrantsOf(event)]))
  return ({ state, main }: StoredBrackets) => ({
    ...entrants.get(main.event)!,
    face: faces.find(({ TarId }) => TarId === state.event.EvFinalTargetType),
  })
}
type Around = ReturnType<Awaited<ReturnType<typeof readAround>>>

const isPending = ({ state, main }: StoredBrackets) =>
  state === main && !state.event.EvShootOff && state.event.EvFinalFirstPhase > 0

function bracketOf(brackets: StoredBrackets, { entrants, face }: Around): EventBracket {
  const { team, event, finals } = brackets.state
  return {
    team,
    event,
    entrants,
    keypad: targetKeypad(face),
    finals: [...finals.values()],
    pendingTies: isPending(brackets) ? tiesOf(brackets) : [],
  }
}

/** Shows the matches of each event, which are all of one kind. */
export async function readBrackets(db: Database, all: readonly StoredBrackets[], withArchers: boolean) {
  if (!all.length) return []
  const around = await readAround(db, all, withArchers)
  return all.map((brackets) => bracketOf(brackets, around(brackets)))
}

/** Shows the brackets as they stand in memory, with the archers or teams in them. */
export async function readDetail(
  db: Database,
  brackets: StoredBrackets,
  /** Of teams, which takes all entries of the competition. */
  withArchers: boolean,
): Promise<BracketDetail> {
  const { competition, state, main, levels } = brackets
  const { event, grids, phases, locRule } = state
  const around = (await readAround(db, [brackets], withArchers))(brackets)
  const slots = new Set(bracketMatchNumbers(event, grids, phases))
  return {
    ...bracketOf(brackets, around),
    locRule,
    startDate: competition.ToWhenFrom.slice(0, 10),
    face: around.face ?? null,
    grids: grids.filter(({ GrMatchNo }) => slots.has(GrMatchNo)),
    classification: [
      ...treeOf(state)
        .slice(1)
        .map((below) => classificationOf(below, false)),
      ...(state === main ? levels.flatMap(treeOf).map((level) => classificationOf(level, levels.includes(level))) : []),
    ],
    shotMatches: countShot(brackets),
    rankingChanged: isRankingChanged(brackets, around.entrants, around.counted),
    unfinished: isPending(brackets) ? (await readUnfinished(db, competition.ToId))(event).map(archerName) : [],
  }
}
