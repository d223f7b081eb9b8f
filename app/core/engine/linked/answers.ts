import { type Fields, recordOf } from '../../records'
import type { FieldChange } from '../field/board'
import { movesOver } from '../field/moves'
import { splitArguments } from '../operations/arguments'
import { isDeletion, overStored } from '../operations/changes'
import { type Args, type Call, isCallOf, operationOf } from './journal'
import { provisionalIn } from './provisional-ids'
import type { Choice, Refusal, RefusedChange } from './refused-changes'
import type { Subject } from './subject'

// What can become of a change that the web has refused, and what is chosen beforehand.

/** Nobody can tell from a copy of the competition what these are about: rights, and what may have arrived already. */
const NOT_OF_DATA = ['APP_TOKEN_INVALID', 'MAYBE_STORED']

/** Whether a refusal rests on what the competition holds. */
export const isOfData = ({ code, status = 0, isOutdated }: Refusal) =>
  !isOutdated && ![401, 403].includes(status) && !NOT_OF_DATA.includes(code)

/** Whether somebody else holds the place that an archer was to get. */
const isTaken = ({ message }: Refusal) => message === 'registrations.errors.occupiedTargetSlot'

type Side = { matchNo: number; athlete?: number }
const sidesIn = (value: unknown) => (recordOf(value).sides ?? []) as readonly Side[]

/** Whether others meet in the match on the web. */
const meetOthers = ({ args, refusal }: Pick<RefusedChange, 'args' | 'refusal'>) =>
  refusal.code === 'MATCHES_REDRAWN' ||
  sidesIn(args.at(-1)).some(({ matchNo, athlete }) =>
    sidesIn(refusal.stored).some(
      (side) => side.matchNo === matchNo && athlete && side.athlete && side.athlete !== athlete,
    ),
  )

/** Whether a change enters the result of a match of a bracket. */
export const isOfMatch = (call: Call) =>
  isCallOf(call, 'brackets', 'enterMatch') || isCallOf(call, 'teamBrackets', 'enterMatch')

/** Whether those of one match of a bracket may come into the other. */
function leadsTo(from: number, to: number): boolean {
  const isSame = (one: number, other: number) => one >> 1 === other >> 1
  let slot = from
  while (slot >= 8) {
    slot >>= 1
    if (isSame(slot, to)) return true
  }
  return slot >= 4 && to < 4
}

/** The event whose matches or races a change is about, and the match if it enters one; nothing for any other. */
function contestOf(change: Call): { kind?: string; code?: unknown; matchNo?: number } {
  const operation = operationOf(change)
  if (!operation) return {}
  const { params, sent } = splitArguments(operation, change.args)
  const { tournamentId, team, event, code = event } = params
  if (change.domain === 'zedazire') {
    // Phones enter the same matches by an address of their own.
    const { tournamentId, teamEvent, eventCode, pairBase } = recordOf(sent)
    const domain = Number(teamEvent) === 1 ? 'teamBrackets' : 'brackets'
    return { kind: JSON.stringify([domain, tournamentId, undefined]), code: eventCode, matchNo: Number(pairBase) }
  }
  return {
    kind: JSON.stringify([change.domain, tournamentId, team]),
    code,
    matchNo: isOfMatch(change) ? Number(params.matchNo) : undefined,
  }
}

/** Whether a change rests on an earlier one: on somebody who was added by it, or on what came of it in the same event. */
function restsOn(later: Call, earlier: RefusedChange): boolean {
  const added = Object.values(earlier.created)
  if (provisionalIn(later.args).some((id) => added.includes(id))) return true
  const [own, former] = [contestOf(later), contestOf(earlier)]
  if (own.code === undefined || own.kind !== former.kind) return false
  // A draw fills the brackets below its event, too.
  if (own.code !== former.code && !earlier.here.below?.includes(String(own.code))) return false
  const areMatches = own.matchNo !== undefined && former.matchNo !== undefined
  return !areMatches || leadsTo(former.matchNo!, own.matchNo!)
}

/** Whether the refusal says what stands there instead, so that its user can insist in sight of that. */
export const isTold = (change: Pick<RefusedChange, 'args' | 'refusal'>) =>
  (change.refusal.stored !== undefined || change.refusal.field !== undefined || isTaken(change.refusal)) &&
  !meetOthers(change)

/** Whether the web would take a change of this computer without comparing what stands there by then. */
export const isUncompared = ({ gone, refusal, choice }: RefusedChange) =>
  choice === 'local' && (gone !== undefined || isTaken(refusal))

/** Less may lie between the clocks of two computers. */
const CLOCKS_DIFFER_MILLISECONDS = 10_000
/** More lies between them only where the clock here was wrong, and was set right since. */
const SAME_DAY_MILLISECONDS = 12 * 3_600_000

/** Whether any score or result stands there. */
const isEntered = ({ values: { match: _names, ...values } }: Pick<Subject, 'values'>) =>
  Object.values(values).some((value) => value && value !== '0')

/** The side where something was typed later. Nothing is deleted, or goes to somebody else, unless people say so. */
function laterSide({ name, createdAt, sentFrom, web, here, gone }: RefusedChange): Choice | null {
  if (!web || gone || isDeletion(name) || !isEntered(web) || !isEntered(here)) return null
  const at = Date.parse(web.at ?? '')
  // What this computer has sent of the same archer leaves its own time there.
  if (sentFrom && at > Date.parse(sentFrom) - CLOCKS_DIFFER_MILLISECONDS) return null
  const between = Date.parse(createdAt) - at
  const apart = Math.abs(between)
  if (!(apart > CLOCKS_DIFFER_MILLISECONDS && apart < SAME_DAY_MILLISECONDS)) return null
  return between < 0 ? 'web' : web.later?.length ? null : 'local'
}

/** Whether matches or races that were shot on the web would be lost with a change, such as a new draw. */
export const costsResults = ({ refusal: { stored = {} } }: RefusedChange) =>
  'shotMatches' in stored || 'results' in stored

/**
 * Whether a change has to wait until somebody has decided about an earlier one: what was entered in a new draw would be
 * lost with the results that this clears on the web.
 */
export const waitsForDecision = (change: Call, refused: readonly RefusedChange[]) =>
  refused.some((earlier) => costsResults(earlier) && restsOn(change, earlier))

export interface AskedChange extends RefusedChange {
  /** The numbers of all changes that the question is about. */
  keys: readonly string[]
  /** Those that can work. */
  answers: readonly Choice[]
  /** Whether the later side is chosen, and nobody has said so. */
  isBeforehand: boolean
  /** An earlier question that decides about this one, too. */
  behind?: RefusedChange
}

function questionOf(change: RefusedChange, asked: readonly AskedChange[]): AskedChange {
  const { refusal, gone, anew, web, isFree, here } = change
  const earlier = asked.filter((one) => restsOn(change, one))
  const isKept = (one: AskedChange) => one.choice === 'local'
  /** What the web has there goes with the draw before. */
  const lost = earlier.find((one) => isKept(one) && costsResults(one))
  const needed = isTold(change) ? [] : earlier
  const isCarried = needed.length > 0 && needed.every(isKept)
  const mayWork = !web || isFree || !isOfData(refusal) || isTold(change) || isCarried
  /** Nothing that he has shot there since is replaced by what he had shot before. */
  const canComeBack = here.archer !== undefined && !(anew && web && isEntered(web))
  const canStay = !refusal.isOutdated && (gone ? canComeBack : mayWork)
  const answers: Choice[] = lost ? ['local'] : canStay ? ['web', 'local'] : ['web']

  const chosen = answers.find((answer) => answer === change.choice)
  const later = canStay && !needed.length && !lost ? laterSide(change) : null
  const decided = lost || isCarried ? 'local' : needed.some(({ choice }) => choice === 'web') ? 'web' : null
  return {
    ...change,
    keys: [change.key],
    answers,
    choice: chosen ?? decided ?? later,
    isBeforehand: !chosen && !decided && later !== null,
    behind: lost ?? needed.find((one) => !isKept(one)) ?? needed.at(-1),
  }
}

/**
 * What people are asked, in its order, each with the choice in force: theirs, else the one beforehand. Of an archer whom
 * the web has deleted, they are asked once.
 */
export function questionsOf(changes: readonly RefusedChange[]): AskedChange[] {
  const asked: AskedChange[] = []
  for (const change of changes) {
    const same = change.gone && asked.find(({ gone }) => gone === change.gone)
    // What he has shot since the first one stands in the picture of the last.
    if (same) Object.assign(same, { keys: [...same.keys, change.key], here: change.here })
    else asked.push(questionOf(change, asked))
  }
  return asked
}

/**
 * The match as the web has it, between those who meet in it here: they come into it with the match before, and a result
 * stays where it stands.
 */
function withOwnSides(stored: Fields, args: Args): Fields {
  const own = sidesIn(args.at(-1))
  const athleteOf = (matchNo: number) => own.find((side) => side.matchNo === matchNo)?.athlete
  const sides = sidesIn(stored).map((side) => ({ ...side, athlete: athleteOf(side.matchNo) ?? side.athlete }))
  return { ...stored, sides }
}

/** What to send in place of a refused change, in sight of what the web has told. */
export function insisting(change: RefusedChange): Args {
  const { args, refusal } = change
  const { stored, field } = refusal
  const [sent, place] = [args.at(-1) as Fields, args.slice(0, -1)]
  if (field) return [...place, movesOver(args.at(-1) as FieldChange, field)]
  if (isCallOf(change, 'registration', 'updateTargetAssignment') && isTaken(refusal))
    return [...place, { ...sent, replaceExisting: true }]
  return stored ? overStored(args, meetOthers(change) ? withOwnSides(stored, args) : stored) : args
}
