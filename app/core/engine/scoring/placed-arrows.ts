import { badRequest } from '../../errors'
import { type Change, requireSeen } from '../operations/seen'
import { letterOf } from './arrows'

/**
 * Arrows by their places on the card, from 1; an empty text is one that is not entered. A save of some of them leaves
 * the others alone, and is compared arrow by arrow.
 */
export type PlacedArrows = Readonly<Record<number, string>>

/** All arrows of an arrow string by their places. */
export const placeArrows = (arrows: string, length = arrows.length): PlacedArrows =>
  Object.fromEntries([...arrows.padEnd(length)].map((arrow, index) => [index + 1, arrow.trim()]))

function readPlace(place: string, length: number): number {
  const number = Number(place)
  if (!Number.isInteger(number) || number < 1 || number > length) throw badRequest(`No such arrow: ${place}`)
  return number
}

function readArrow(arrow: unknown): string {
  const letter = String(arrow ?? '').trim()
  if (letter && !letterOf(letter.toUpperCase())) throw badRequest(`Unknown arrow: ${letter}`)
  return letter || ' '
}

/** The arrow string of at most `length` arrows with some of them entered, changed or taken back. */
export function changeArrows(arrows: string, changes: PlacedArrows, length: number): string {
  const shot = [...arrows]
  for (const [place, arrow] of Object.entries(changes)) {
    const index = readPlace(place, length) - 1
    while (shot.length < index) shot.push(' ')
    shot[index] = readArrow(arrow)
  }
  return shot.join('')
}

/** The arrows that were sent, but for those that are as their sender was `told`: there he has changed nothing. */
export function keepUntouched(stored: string, sent: string, told: readonly string[]): string {
  const printed = (arrow = '') => letterOf(arrow.toUpperCase())?.print ?? ''
  const places = Array.from({ length: Math.max(stored.length, sent.length) }, (_, index) => index)
  return places.map((at) => (printed(sent[at]) === (told[at] ?? '') ? stored[at] : sent[at]) ?? ' ').join('')
}

/**
 * Refuses to overwrite a score that whoever sends the change has not seen, and tells what is `stored`. Arrows are
 * compared one by one where both sides hold them as `PlacedArrows`.
 */
export const requireSeenScore = <Values extends object>(stored: object, change: Change<Values>) =>
  requireSeen(stored, change, 'SCORE_CHANGED')
