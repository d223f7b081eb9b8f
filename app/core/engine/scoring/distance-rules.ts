import type { DistanceInformationRow, EntriesRow, EventsRow, QualificationsRow, TournamentRow } from '../../db/schema'
import type { Distance } from '../ranking/distances'
import { arrowsOf } from './arrows'

/** How a distance is shot; both are 0 where nothing says it. */
export interface DistanceLayout {
  ends: number
  /** Arrows an end. */
  arrows: number
}

export type LayoutRow = Pick<DistanceInformationRow, 'DiSession' | 'DiDistance' | 'DiType' | 'DiEnds' | 'DiArrows'>

/** The layout of a distance in a session; one without its own has that of the first session with the distance. */
export function distanceLayout(rows: readonly LayoutRow[], session: number, distance: number): DistanceLayout {
  const ofDistance = rows
    .filter(({ DiType, DiDistance }) => DiType === 'Q' && DiDistance === distance)
    .toSorted((a, b) => a.DiSession - b.DiSession)
  const own = ofDistance.find(({ DiSession, DiEnds, DiArrows }) => DiSession === session && DiEnds && DiArrows)
  const { DiEnds = 0, DiArrows = 0 } = own ?? ofDistance[0] ?? {}
  return { ends: DiEnds, arrows: DiArrows }
}

/** The layout of a distance on an archer's card: one that has got fewer ends keeps room for all that was shot before. */
export function cardLayout(
  rows: readonly LayoutRow[],
  row: Pick<QualificationsRow, 'QuSession' | `QuD${Distance}Arrowstring`>,
  distance: Distance,
): DistanceLayout {
  const { ends, arrows } = distanceLayout(rows, row.QuSession, distance)
  const shot = row[`QuD${distance}Arrowstring`].trimEnd().length
  return { ends: arrows ? Math.max(ends, Math.ceil(shot / arrows)) : ends, arrows }
}

export interface ScoreLimits {
  /** The most points of a distance. */
  score: number
  /** The most arrows of a distance, and so the most hits, golds and X/9. */
  arrows: number
}

const MOST_POINTS = 360
const MOST_ARROWS = 36

/** What a distance can hold at most. */
export const scoreLimits = (
  { ToMaxDistScore }: Pick<TournamentRow, 'ToMaxDistScore'>,
  { ends, arrows }: DistanceLayout,
): ScoreLimits => ({ score: ToMaxDistScore || MOST_POINTS, arrows: ends * arrows || MOST_ARROWS })

export interface CountingLetters {
  gold: string
  xnine: string
}

/** Whether each X/9 is a gold too, so that there cannot be more of them. Indoors, a nine is none. */
export const areAllGolds = ({ gold, xnine }: CountingLetters) => [...xnine].every((letter) => gold.includes(letter))

const fewestPoints = (letters: string) =>
  arrowsOf(letters)
    .map(({ points }) => points)
    .sort((a, b) => a - b)[0] ?? 0

/** What some golds and X/9 are worth at least. An X/9 that may be one of the golds counts with them alone. */
export function leastScore(golds: number, xnines: number, { gold, xnine }: CountingLetters): number {
  const isWithinGolds = [...xnine].some((letter) => gold.includes(letter))
  return golds * fewestPoints(gold) + (isWithinGolds ? 0 : xnines * fewestPoints(xnine))
}

type LettersOfEvent = Pick<EventsRow, 'EvGoldsChars' | 'EvXNineChars'>
type LettersOfCompetition = Pick<TournamentRow, 'ToGoldsChars' | 'ToXNineChars'>

/** The letters that count as golds and as X/9: those of the event, else the competition's. */
export const lettersOf = (
  { ToGoldsChars, ToXNineChars }: LettersOfCompetition,
  event: { [Letters in keyof LettersOfEvent]?: string | null } = {},
): CountingLetters => ({
  gold: event.EvGoldsChars || ToGoldsChars || 'KL',
  xnine: event.EvXNineChars || ToXNineChars || 'K',
})

/** The letters that count for an archer, whose event has the name of his category. */
export const countingLetters = (
  tournament: LettersOfCompetition,
  events: readonly (Pick<EventsRow, 'EvCode' | 'EvTeamEvent'> & LettersOfEvent)[],
  { EnDivision, EnClass }: Pick<EntriesRow, 'EnDivision' | 'EnClass'>,
) =>
  lettersOf(
    tournament,
    events.find(({ EvCode, EvTeamEvent }) => !EvTeamEvent && EvCode === EnDivision + EnClass),
  )
