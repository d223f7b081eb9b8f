import { areAlike, type Fields, isGroup, isRecord, joinFields, recordOf } from '../../records'
import { splitArguments } from './arguments'
import type { Operation } from './declare'

// Changes that wait to be saved, as the arguments of their operation: the numbers and names of its path, then what is
// sent. Under `was`, that holds the values that stood there before, by the same names.

type Args = readonly unknown[]

/** Nothing is sent for what is taken away, and null is read there. */
const isSame = (one: unknown, other: unknown) => areAlike(one ?? null, other ?? null)

/** Whether it can be asked for again when nobody answered: what it makes new would be made twice. */
export const isRepeatable = ({ method, keys }: Operation) => method !== 'POST' || keys !== undefined

/** Whether an operation of that name takes something away, which may be gone already. */
export const isDeletion = (name: string) => /^(delete|remove)/.test(name)

/** Values in a record are told apart by their names. */
const nameIn = (value: unknown) => (isGroup(value) ? Object.keys(value) : (value ?? null))

/** What the path and the keys of a change name. */
function namedBy(operation: Operation, args: Args): Fields {
  const { params, sent } = splitArguments(operation, args)
  return { ...params, ...Object.fromEntries((operation.keys ?? []).map((key) => [key, nameIn(recordOf(sent)[key])])) }
}

/** Whether two changes concern the same thing, so that the later one can take the place of the earlier. */
export const concernSame = (operation: Operation, one: Args, other: Args) =>
  operation.keys !== undefined && isSame(namedBy(operation, one), namedBy(operation, other))

/** What is left out can stand for anything, and of several things one is enough. */
const canMeet = (one: unknown, other: unknown) =>
  one === null ||
  other === null ||
  [one].flat().some((value) => [other].flat().some((another) => isSame(value, another)))

/** A change with its operation. */
type Made = readonly [operation: Operation, args: Args]

/** Whether two changes can touch the same thing, as nothing that both name tells them apart: then their order counts. */
export function canTouchSame(one: Made, other: Made): boolean {
  const [named, others] = [namedBy(...one), namedBy(...other)]
  return Object.keys(named).every((name) => !(name in others) || canMeet(named[name], others[name]))
}

/** Whether one change can say what two of the same thing say: the later one has to say as much as the earlier one. */
export function canJoin({ apart, telling = [] }: Operation, earlier: Args, later: Args): boolean {
  const [first, second] = [recordOf(earlier.at(-1)), recordOf(later.at(-1))]
  const wayOf = (sent: Fields) => apart?.find((name) => name in sent)
  const isTold = (sent: Fields, name: string) =>
    Object.values(sent)
      .flat()
      .some((item) => recordOf(item)[name] !== undefined)
  const toldIn = (sent: Fields) => telling.findLastIndex((name) => isTold(sent, name))
  const ways = new Set([wayOf(first), wayOf(second)].filter(Boolean))
  return ways.size < 2 && toldIn(second) >= toldIn(first)
}

/** Whether two values say the same, as far as both name it: a screen may know more of a match than was sent. */
function saySame(one: unknown, other: unknown): boolean {
  if (!isRecord(one) || !isRecord(other)) return String(one ?? '') === String(other ?? '')
  if (Array.isArray(one) && one.length !== recordOf(other).length) return false
  return Object.keys(one).every((name) => !(name in other) || saySame(one[name], other[name]))
}

/**
 * What stood there before the later change. Where that is what the earlier one was to store, it never stood there: then
 * it is what stood before both.
 */
function beforeBoth(earlier: Fields, earlierWas: Fields, laterWas: Fields): Fields {
  const before = Object.entries(laterWas).map(([name, seen]) => {
    const [meant, former] = [earlier[name], earlierWas[name]]
    if (isGroup(seen) && name in earlier) {
      // One value can be meant for several things, each of which had its own.
      const each = isGroup(meant) ? meant : Object.fromEntries(Object.keys(seen).map((key) => [key, meant]))
      return [name, beforeBoth(each, recordOf(former), seen)]
    }
    return [name, name in earlier && saySame(seen, meant) ? former : seen]
  })
  return Object.fromEntries(before)
}

const withSent = (args: Args, sent: unknown) => [...args.slice(0, -1), sent]

/** One change in place of two that concern the same thing. */
export function joinChanges(earlier: Args, later: Args): Args {
  const [first, second] = [earlier.at(-1), later.at(-1)]
  if (!isGroup(first) || !isGroup(second)) return later
  const { was: firstWas, ...values } = first
  const { was: secondWas, ...newer } = second
  const joined = joinFields(values, newer)
  if (!firstWas && !secondWas) return withSent(later, joined)
  const [former, seen] = [recordOf(firstWas), recordOf(secondWas)]
  // What neither of them names was replaced by the first one already.
  const replaced = Object.entries(former).filter(([name]) => !(name in joined))
  const was = { ...joinFields(former, beforeBoth(values, former, seen)), ...Object.fromEntries(replaced) }
  return withSent(later, { ...joined, was })
}

function lessFields(fields: Fields, taken: Fields): Fields {
  const left = Object.entries(fields).flatMap(([name, value]) => {
    if (!(name in taken)) return [[name, value]]
    const within = isGroup(value) && isGroup(taken[name]) ? lessFields(value, taken[name]) : {}
    return Object.keys(within).length ? [[name, within]] : []
  })
  return Object.fromEntries(left)
}

/** A change without some of its fields; nothing where only what names its subject is left. */
function without(operation: Operation, args: Args, taken: Fields): Args | undefined {
  const { was, ...values } = recordOf(args.at(-1))
  const left = lessFields(values, taken)
  const named = Object.fromEntries((operation.keys ?? []).map((key) => [key, values[key]]))
  if (Object.keys(left).every((name) => name in named)) return
  return withSent(args, { ...named, ...left, ...(isGroup(was) && { was: lessFields(was, taken) }) })
}

/**
 * Lets a later change take its fields over from one that was refused. What is left of that one, if anything, stays
 * refused.
 */
export function takeOver(operation: Operation, refused: Args, later: Args): { refused?: Args; later: Args } {
  const [first, second] = [refused.at(-1), later.at(-1)]
  if (!isGroup(first) || !isGroup(second)) return { later }
  const { was: firstWas, ...values } = first
  const { was: secondWas, ...newer } = second
  return {
    refused: without(operation, refused, newer),
    later: isGroup(secondWas)
      ? withSent(later, { ...newer, was: beforeBoth(values, recordOf(firstWas), secondWas) })
      : later,
  }
}

/** What others have decided otherwise, where all else of a change still holds; nothing where it stands or falls as one. */
export function disputedParts({ partOf }: Operation, stored: Fields): readonly string[] | undefined {
  const parts = Object.keys(stored).flatMap((name) => partOf?.(name) ?? [])
  return parts.length === Object.keys(stored).length ? parts : undefined
}

/**
 * What is left of a change once that stays which is `stored` by now. It says nothing of the whole any more, such as that
 * somebody has confirmed it.
 */
export function leaveStored(operation: Operation, args: Args, stored: Fields): Args | undefined {
  const disputed = disputedParts(operation, stored)
  if (!disputed) return
  const isGone = (name: string) => {
    const part = operation.partOf!(name)
    return !part || disputed.includes(part)
  }
  const { was: _, ...sent } = recordOf(args.at(-1))
  const gone = Object.keys(sent).filter((name) => !operation.keys?.includes(name) && isGone(name))
  return without(operation, args, { ...Object.fromEntries(gone.map((name) => [name, null])), ...stored })
}

/** What whoever asks knows to go with a change, which these fields tell by themselves. */
const KNOWN = ['shotMatches', 'results', 'takenBack', 'shot']

/** Items of a list say each for itself what stood there. */
const inSight = (value: unknown, stored: Fields) =>
  Array.isArray(value)
    ? value.map((item) => (isGroup(recordOf(item).was) ? { ...item, was: lessFields(item.was, stored) } : item))
    : value

/** A change as if its user had seen all that stands there by now. */
export function overStored(args: Args, stored: Fields): Args {
  const { was, ...sent } = recordOf(args.at(-1))
  const fields = Object.entries(sent).map(([name, value]) => [name, inSight(value, stored)])
  const known = Object.fromEntries(Object.entries(stored).filter(([name]) => KNOWN.includes(name) && name in sent))
  return withSent(args, {
    ...Object.fromEntries(fields),
    ...known,
    was: joinFields(recordOf(was), lessFields(stored, known)),
  })
}

interface Conflict {
  /** The names that lead to the value. */
  path: readonly string[]
  stored: unknown
  own: unknown
}

/** Where something else stands by now: that value beside the one of the change. How much would go is no value of it. */
export function conflictsOf(args: Args, stored: unknown): Conflict[] {
  const pairs = (now: Fields, given: Fields, place: readonly string[] = []): Conflict[] =>
    Object.entries(now).flatMap(([name, value]) => {
      const path = [...place, name]
      return isGroup(value) ? pairs(value, recordOf(given[name]), path) : [{ path, stored: value, own: given[name] }]
    })
  const values = Object.entries(recordOf(stored)).filter(([name]) => !KNOWN.includes(name))
  return pairs(Object.fromEntries(values), recordOf(args.at(-1)))
}
