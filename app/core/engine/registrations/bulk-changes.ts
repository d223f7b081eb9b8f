/*
 * Works out what one change would do to many archers, without writing anything. A caller first
 * gets the archers from selectArchers and hands them to planBulkChange, which finds the operation
 * by its name and returns changed copies. Operations that give places or change sessions pass
 * their copies through requirePlaces or requireSingle, which return the same list or throw a
 * refusal. A refusal stops the whole change, so no part of a plan comes out of it.
 */
import { compareCodes, groupBy } from '../../collections'
import { folded } from '../../db/folded'
import { positive } from '../../numbers'
import { archerName, placeLabel } from '../names'
import type { KnownBrackets } from '../operations/known-brackets'
import { lettersOf } from '../sessions/session-places'
import type { OPERATIONS } from './bulk-operations'
import { refusal, requireStatus } from './participants'
import { PARTICIPATION_FLAG_FIELDS } from './participation-columns'
import { flagColumns, type ParticipationFlags } from './participation-flags'
import { buildQuTargetNo, isPlaceIn, NO_PLACE } from './placing'
import type { Registration } from './registration'
import type { RegistrationBook } from './registration-book'
import type { SeenArchers } from './seen-archers'

/** Which archers are meant; what is left out leaves nobody out. */
export interface BulkFilter {
  session?: number
  division?: string
  class?: string
  targetFrom?: number
  targetTo?: number
  /**
   * An empty list counts as no list and sets no limit.
   */
  enIds?: readonly number[]
}

export interface BulkParams {
  /**
   * A flag that is null or missing leaves its column alone; any other value becomes 0 or 1.
   */
  flags?: Partial<Record<keyof ParticipationFlags, boolean | number | null>>
  status?: number
  /**
   * Required by move-session. For targets-from-ranking it is optional: without it, the archers
   * stay in their own sessions.
   */
  session?: number
  /** How many targets further; below 0, back. */
  offset?: number
  startTarget?: number
  /**
   * Falls back to 4 and is cut to 8 at most.
   */
  perTarget?: number
  /** Those who get places by their ranks, as they were ranked when that was decided. */
  order?: readonly number[]
}

export interface BulkChange extends KnownBrackets {
  /**
   * Any text may arrive here; planBulkChange refuses a name that is not in its table.
   */
  op: string
  /**
   * planBulkChange does not read the filter: whoever calls it must have applied it with
   * selectArchers.
   */
  filter?: BulkFilter
  params?: BulkParams
  /** Writes nothing. */
  preview?: boolean
  was?: SeenArchers
}

/**
 * Gives a key such as "1/3A". Trimming and capitals make "a " and "A" the same place, so that a
 * clash is found in spite of the spelling.
 */
const placeOf = ({ QuSession, QuTarget, QuLetter }: Registration) =>
  `${QuSession}/${QuTarget}${QuLetter.trim().toUpperCase()}`

/**
 * Each step counts only if those before it are equal. Target 0 sorts first, so archers without a
 * place lead their session.
 */
const byPlace = (a: Registration, b: Registration) =>
  a.QuSession - b.QuSession ||
  a.QuTarget - b.QuTarget ||
  compareCodes(a.QuLetter, b.QuLetter) ||
  a.EnFirstName.localeCompare(b.EnFirstName) ||
  a.EnName.localeCompare(b.EnName)

/** What a change of many looks at. */
type Competition = Pick<RegistrationBook, 'registrations' | 'sessions'>

/** The archers that are meant, in the order in which they stand. */
export function selectArchers({ registrations }: Competition, filter: BulkFilter = {}): Registration[] {
  // A bound that comes out empty here is skipped by the tests below.
  const [session, from, to] = [filter.session, filter.targetFrom, filter.targetTo].map((number) => positive(number))
  const [division, archerClass] = [filter.division, filter.class].map((code) => code?.trim())
  // The set compares strictly, so an id that arrives as the text "3" must become a number to find
  // archer 3.
  const ids = filter.enIds?.length ? new Set(filter.enIds.map(Number)) : undefined
  // filter makes a new array, so sorting in place does not disturb the order of the book.
  return registrations
    .filter(
      (one) =>
        one.EnAthlete === 1 &&
        (!session || one.QuSession === session) &&
        (!division || one.EnDivision === division) &&
        (!archerClass || one.EnClass === archerClass) &&
        (!from || one.QuTarget >= from) &&
        (!to || one.QuTarget <= to) &&
        (!ids || ids.has(one.EnId)),
    )
    .sort(byPlace)
}

/** The archers as they shall be. */
type Changed = Registration[]

const MOST_DETAILS = 12
/**
 * A refusal names each archer or place once, and no more than twelve of them.
 */
const distinct = (details: readonly string[]) => [...new Set(details)].slice(0, MOST_DETAILS)

/** Refuses places that no session has, or that somebody keeps who does not move. */
function requirePlaces({ registrations, sessions }: Competition, moved: Changed): Changed {
  // A place is measured against its own session. If the book does not have that session, there is
  // nothing to measure against and the place passes here.
  const outside = moved.filter(({ QuSession, QuTarget, QuLetter }) => {
    const session = sessions.find(({ SesOrder }) => SesOrder === QuSession)
    return session && !isPlaceIn(session, QuTarget, QuLetter)
  })
  if (outside.length) throw refusal('TARGET_OUTSIDE', distinct(outside.map(placeLabel)))
  // Places of those who move count as free. Otherwise a shift by 2 from 3A to 5A would fail on the
  // archer who leaves 5A in the same change.
  const moving = new Set(moved.map(({ EnId }) => EnId))
  // Target 0 is no place and blocks nobody.
  const kept = new Set(registrations.filter(({ EnId, QuTarget }) => QuTarget && !moving.has(EnId)).map(placeOf))
  const clashes = moved.filter((one) => kept.has(placeOf(one)))
  if (clashes.length) throw refusal('TARGET_TAKEN', distinct(clashes.map(placeLabel)))
  return moved
}

/** Refuses to bring archers into a session where they shoot the same category already. */
function requireSingle({ registrations }: Competition, moved: Changed): Changed {
  // The moved copies come last and replace the old rows of the same ids, so the map shows the
  // competition as it would be afterwards.
  const after = new Map([...registrations, ...moved].map((one) => [one.EnId, one]))
  const before = new Map(registrations.map((one) => [one.EnId, one]))
  const shoots = groupBy(after.values(), ({ EnCode, QuSession, EnDivision, EnClass }) =>
    folded([EnCode, QuSession, EnDivision, EnClass].join('|')),
  )
  const doubled = [...shoots.values()].flatMap((group) => {
    // Only those who change their session are to blame. A double that was there before does not
    // block a change that leaves it alone.
    const arrived = group.filter(({ EnId, QuSession }) => before.get(EnId)?.QuSession !== QuSession)
    return group.length > 1 ? arrived : []
  })
  if (doubled.length) throw refusal('ALREADY_REGISTERED', distinct(doubled.map(archerName)))
  return moved
}

function requireSession({ sessions }: Competition, given: unknown): number {
  const session = positive(given)
  // A book without any sessions accepts every positive number, as there is no list to check it
  // against.
  if (!session || (sessions.length && !sessions.some(({ SesOrder }) => SesOrder === session))) {
    throw refusal('BAD_SESSION')
  }
  return session
}

/**
 * Sets the place and the QuTargetNo built from it together, so that they cannot disagree: session
 * 1, target 5 and letter A give 10005A.
 */
const placed = (one: Registration, QuSession: number, QuTarget: number, QuLetter: string): Registration => ({
  ...one,
  QuSession,
  QuTarget,
  QuLetter,
  QuTargetNo: buildQuTargetNo(QuSession, QuTarget, QuLetter),
})

/** Whoever has no rank yet comes after all who have one. */
const byRank = (a: Registration, b: Registration) =>
  (a.QuClRank || Number.POSITIVE_INFINITY) - (b.QuClRank || Number.POSITIVE_INFINITY) ||
  b.QuScore - a.QuScore ||
  b.QuGold - a.QuGold ||
  b.QuXnine - a.QuXnine ||
  compareCodes(a.EnFirstName, b.EnFirstName)

/**
 * Returns copies, and may leave out selected archers whom it does not change.
 */
type Operation = (book: Competition, selected: readonly Registration[], params: BulkParams) => Changed

/**
 * Typed by the names in OPERATIONS: a name added there without an operation here does not compile.
 */
const OPERATIONS_BY_NAME: Record<(typeof OPERATIONS)[number], Operation> = {
  participation(_book, selected, { flags = {} }) {
    // The loose comparison drops null and undefined but keeps false, which is a choice.
    const given = PARTICIPATION_FLAG_FIELDS.filter((flag) => flags[flag] != null)
    if (!given.length) throw refusal('NOTHING_TO_DO')
    const columns = flagColumns(Object.fromEntries(given.map((flag) => [flag, Number(Boolean(flags[flag]))])))
    return selected.map((one) => ({ ...one, ...columns }))
  },

  status(_book, selected, { status }) {
    const EnStatus = requireStatus(Number(status))
    return selected.map((one) => ({ ...one, EnStatus }))
  },

  'move-session'(book, selected, params) {
    const QuSession = requireSession(book, params.session)
    // The old place is given up, also by those who are in that session already, so there are no
    // places to check, only double registrations.
    return requireSingle(
      book,
      selected.map((one) => ({ ...one, ...NO_PLACE, QuSession })),
    )
  },

  'clear-targets': (_book, selected) => selected.map((one) => ({ ...one, ...NO_PLACE })),

  'shift-targets'(book, selected, { offset }) {
    // 2.7 becomes 2; a missing offset or one that is not a number becomes 0 and is refused.
    const targets = Math.trunc(Number(offset)) || 0
    if (!targets) throw refusal('NOTHING_TO_DO')
    // Whoever has no target is left out: adding the offset to 0 would give him a place he never
    // had.
    const standing = selected.filter(({ QuTarget }) => QuTarget)
    if (standing.some(({ QuTarget }) => QuTarget + targets < 1)) throw refusal('TARGET_BELOW_ONE')
    return requirePlaces(
      book,
      standing.map((one) => placed(one, one.QuSession, one.QuTarget + targets, one.QuLetter)),
    )
  },

  'targets-from-ranking'(book, selected, { startTarget, perTarget, session, order }) {
    const first = positive(startTarget) ?? 1
    const letters = lettersOf(Math.min(8, positive(perTarget) ?? 4))
    const chosen = positive(session) && requireSession(book, session)
    // A given order is followed as it is, even for archers without a score, so that new results do
    // not change what was decided. Ids that are not selected drop out.
    const ranked = order
      ? order.flatMap((id) => selected.filter(({ EnId }) => EnId === id))
      : selected.filter(({ QuScore }) => QuScore).sort(byRank)
    if (!ranked.length) throw refusal('NO_SCORES')
    const moved = ranked.map((one, index) => {
      // With first 9 and two letters, indexes 0 and 1 come to 9A and 9B, and index 2 to 10A.
      const target = first + Math.floor(index / letters.length)
      return placed(one, chosen ?? one.QuSession, target, letters[index % letters.length]!)
    })
    // Both checks are needed, as a chosen session may bring archers in from another one. Places
    // are checked first, so their refusal wins.
    return requireSingle(book, requirePlaces(book, moved))
  },
}

/**
 * Looks at the table's own keys only; with "in", an inherited name such as "toString" would pass
 * as an operation.
 */
const isOperation = (name: string): name is (typeof OPERATIONS)[number] => Object.hasOwn(OPERATIONS_BY_NAME, name)

/** The archers that a change of many would change, as they would be then; it may refuse. */
export function planBulkChange(book: Competition, selected: readonly Registration[], { op, params = {} }: BulkChange) {
  if (!isOperation(op)) throw refusal('UNKNOWN_OPERATION')
  return OPERATIONS_BY_NAME[op](book, selected, params)
}
