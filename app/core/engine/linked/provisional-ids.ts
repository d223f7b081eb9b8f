import { PROVISIONAL } from '../../db/ids'
import { isRecord, recordOf } from '../../records'
import { subOf, teamKey, teamOf } from '../ranking/team-key'

// People and clubs that a linked computer adds have provisional ids until the web gives them others. What is written
// about them names these ids as numbers, at the beginning of texts ("2000000001-0", "#2000000001"), as names of members,
// and within the numbers of teams.

/** Beyond, ids stand for places that nobody has reached yet. */
const BEYOND = 2 * PROVISIONAL
const isInRange = (id: number) => id > PROVISIONAL && id < BEYOND

const NAMED = /^(#?)(\d{13}|\d{10})(?!\d)/

type Rename = (id: number) => number

function renewNumber(value: number, rename: Rename) {
  if (isInRange(value)) return rename(value)
  const club = teamOf(value)
  return isInRange(club) ? teamKey(rename(club), subOf(value)) : value
}

const renewText = (text: string, rename: Rename) =>
  text.replace(NAMED, (_, mark: string, number: string) => mark + renewNumber(Number(number), rename))

function walk(value: unknown, rename: Rename): unknown {
  if (typeof value === 'number') return renewNumber(value, rename)
  if (typeof value === 'string') return renewText(value, rename)
  if (Array.isArray(value)) return value.map((item) => walk(item, rename))
  if (!isRecord(value) || value instanceof Uint8Array) return value
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [renewText(name, rename), walk(item, rename)]))
}

/** A value with other ids in place of provisional ones; those without another one stay. */
export const renewProvisional = <Value>(value: Value, ids: ReadonlyMap<number, number>) =>
  walk(value, (id) => ids.get(id) ?? id) as Value

/** What may be provisional ids in a value, each once. */
export function provisionalIn(value: unknown): number[] {
  const found = new Set<number>()
  walk(value, (id) => {
    found.add(id)
    return id
  })
  return [...found]
}

/** The members of a value by name. Those of a list only where they say to which row of the request they belong. */
const membersOf = (value: unknown): Readonly<Record<string, unknown>> => {
  if (!Array.isArray(value)) return recordOf(value)
  return Object.fromEntries(value.filter((item) => recordOf(item).rowIndex).map((item) => [item.rowIndex, item]))
}

/**
 * The provisional ids that a call has given, by their place in its answer: those after the `last` one before it. Where it
 * names somebody else, such as the club of an archer, the web may have another one there. Other lists tell nothing: those
 * of the web have another order.
 */
export function idsByPlace(answer: unknown, last: number, place = ''): Record<string, number> {
  if (typeof answer === 'number' && isInRange(answer) && answer > last) return { [place]: answer }
  return Object.assign(
    {},
    ...Object.entries(membersOf(answer)).map(([name, item]) => idsByPlace(item, last, `${place}/${name}`)),
  )
}

/** The ids that stand in the web's answer where provisional ones stood in that of the computer. */
export function pairsIn(answer: unknown, provisional: Readonly<Record<string, number>>): Map<number, number> {
  const pairs = new Map<number, number>()
  for (const [place, id] of Object.entries(provisional)) {
    let found = answer
    for (const name of place.split('/').slice(1)) found = membersOf(found)[name]
    if (typeof found === 'number' && found > 0 && !isInRange(found)) pairs.set(id, found)
  }
  return pairs
}
