import type { Key } from '../../core/engine/finals/keypad'
import type { PendingTie, Tiebreak } from '../../core/engine/finals/seeding'
import { arrowValue } from '../../core/engine/scoring/arrows'

/** What has been decided of a tie so far. */
export interface TieDraft {
  /** The tied archers or teams as they stand in the list. */
  order: number[]
  /** The arrows of each shoot-off as letters, and who was closest to the centre. */
  arrows: Record<number, string>
  closest: number[]
  /** What was typed and is no such arrow, until somebody mends it. */
  unread: Record<number, string>
  /** Whether somebody has ordered them by hand, which holds until the next arrow. */
  isMoved: boolean
}

/** What was decided of a tie, begun anew where others are tied by now. */
export function draftOf(known: TieDraft | undefined, { ids }: Pick<PendingTie, 'ids'>): TieDraft {
  if (known?.order.length === ids.length && ids.every((id) => known.order.includes(id))) return known
  return { order: [...ids], arrows: {}, closest: [], unread: {}, isMoved: false }
}

/**
 * Arrows as people write them, "10 9 X", as letters; nothing where one of them is no value of the target. A whole end of
 * `so` arrows may stand together, "109X" as in matches; a total does not pass for one.
 */
export function readArrows(text: string, keypad: readonly Key[], so: number): string | undefined {
  const letterOf = (value: string) => keypad.find(({ label }) => label === (value === '0' ? 'M' : value))?.letter
  const labels = keypad.map(({ label }) => label).toSorted((a, b) => b.length - a.length)
  const value = new RegExp([...labels, '.'].join('|'), 'g')
  /** "19" of a pair is rather 10 and 9 than 1 and 9. */
  const mayBeTotal = (typed: string) => /^[1-9]\d+$/.test(typed) && Number(typed) <= 10 * so
  const letters = text
    .toUpperCase()
    .split(/[\s,;/]+/)
    .filter(Boolean)
    .flatMap((typed) => {
      const end = typed.match(value)!
      return end.length === so && !mayBeTotal(typed) ? end.map(letterOf) : letterOf(typed)
    })
  return letters.every((letter) => letter !== undefined) ? letters.join('') : undefined
}

export const writeArrows = (arrows: string, keypad: readonly Key[]) =>
  [...arrows].map((arrow) => keypad.find(({ letter }) => letter === arrow.toUpperCase())?.label ?? arrow).join(' ')

/** The better shoot-off first; whoever has not shot stands below a miss. */
function compare({ arrows, closest }: TieDraft, a: number, b: number): number {
  const pointsOf = (id: number) => (arrows[id] ? arrowValue(arrows[id]) : -1)
  const isCloser = (id: number) => Number(closest.includes(id))
  return pointsOf(b) - pointsOf(a) || isCloser(b) - isCloser(a)
}

/** The tied archers or teams in the order in which they go into the bracket. */
export function placing(draft: TieDraft): readonly number[] {
  const { order, arrows, isMoved } = draft
  return isMoved || !order.some((id) => arrows[id]) ? order : order.toSorted((a, b) => compare(draft, a, b))
}

/** Whether all have shot the same number of arrows: sums of more and fewer do not compare. */
const hasShotOff = ({ order, arrows }: TieDraft) =>
  order.every((id) => arrows[id] && arrows[id].length === arrows[order[0]!]?.length)

/** Once everybody has shot: a row that moved under the hand of whoever types would take the next arrow. */
function sort(draft: TieDraft) {
  draft.isMoved = false
  if (hasShotOff(draft)) draft.order = [...placing(draft)]
}

/** Whether anything but the order of a list decides between the first `places` and the others: all have to shoot. */
export function isDecided(draft: TieDraft, places: number): boolean {
  const [last, next] = placing(draft).slice(places - 1) as [number, number]
  return draft.isMoved || (hasShotOff(draft) && compare(draft, last, next) !== 0)
}

/** Whether it is still open if somebody is among the first `places`. */
export const isOpen = (draft: TieDraft, id: number, places: number) =>
  !isDecided(draft, places) && (!hasShotOff(draft) || compare(draft, id, placing(draft)[places - 1]!) === 0)

export function setArrows(draft: TieDraft, id: number, arrows: string) {
  draft.arrows[id] = arrows
  sort(draft)
}

export function setClosest(draft: TieDraft, id: number, isClosest: boolean) {
  draft.closest = draft.closest.filter((other) => other !== id)
  if (isClosest) draft.closest.push(id)
  sort(draft)
}

/** Changes places with the neighbour above or below. */
export function move(draft: TieDraft, id: number, by: 1 | -1) {
  const order = [...placing(draft)]
  const place = order.indexOf(id)
  const other = order[place + by]
  if (other === undefined) return
  order[place] = other
  order[place + by] = id
  Object.assign(draft, { order, isMoved: true })
}

/** What the draw is told of the ties. */
export function decisionOf(drafts: readonly (readonly [PendingTie, TieDraft])[]) {
  const tiebreaks: Record<number, Tiebreak> = {}
  for (const [, { order, arrows, closest }] of drafts) {
    for (const id of order) {
      const isClosest = closest.includes(id)
      if (arrows[id] || isClosest) tiebreaks[id] = { arrows: arrows[id] ?? '', closest: Number(isClosest) }
    }
  }
  return { order: Object.fromEntries(drafts.map(([{ rank }, draft]) => [rank, placing(draft)])), tiebreaks }
}
