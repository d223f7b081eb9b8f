import { sum } from '../../collections'
import type { QualificationsRow } from '../../db/schema'
import type { RowValues } from '../../db/statements'
import { integer } from '../../numbers'
import { DISTANCES, type Distance } from '../ranking/distances'
import { arrowValue, normalizeArrowString, scoreArrowString } from '../scoring/arrows'
import type { CountingLetters, ScoreLimits } from '../scoring/distance-rules'
import type { ScoreValues } from './score-change'

/** What decides about the values of an archer's card. */
export interface CardRules {
  limitsOf: (distance: Distance) => ScoreLimits
  letters: CountingLetters
}

/** As many characters as the column of MariaDB has. */
export const LONGEST_NOTE = 50

const within = (value: number, most: number) => Math.min(most, Math.max(0, value))

type Read = (given: unknown) => number | string

const number: Read = (given) => integer(given) ?? 0
const text: Read = (given) => String(given ?? '')
const upTo =
  (most: number): Read =>
  (given) =>
    within(Math.round(Number(given)) || 0, most)

/** How each column of one distance is read. */
const distanceReaders = (distance: Distance, { score, arrows }: ScoreLimits): [string, Read][] => [
  [`QuD${distance}Score`, upTo(score)],
  [`QuD${distance}Hits`, upTo(arrows)],
  [`QuD${distance}Gold`, upTo(arrows)],
  [`QuD${distance}Xnine`, upTo(arrows)],
  [`QuD${distance}Rank`, number],
  [`QuD${distance}Status`, number],
  [`QuD${distance}Arrowstring`, (given) => normalizeArrowString(text(given) as string)],
]

/** How each column is read that a save may write. */
function readersOf({ limitsOf }: CardRules): [string, Read][] {
  const limits = DISTANCES.map(limitsOf)
  const most = { score: sum(limits.map(({ score }) => score)), arrows: sum(limits.map(({ arrows }) => arrows)) }
  return [
    ['QuSession', number],
    ['QuTarget', number],
    ['QuLetter', (given) => (text(given) as string).trim().toUpperCase()],
    ['QuScore', upTo(most.score)],
    ['QuHits', upTo(most.arrows)],
    ['QuGold', upTo(most.arrows)],
    ['QuXnine', upTo(most.arrows)],
    ['QuSubClassRank', number],
    ['QuTie', number],
    ['QuTieBreak', text],
    ['QuIrmType', number],
    ['QuNotes', (given) => (text(given) as string).slice(0, LONGEST_NOTE)],
    ...DISTANCES.flatMap((distance, index) => distanceReaders(distance, limits[index]!)),
  ]
}

/** The values as their columns take them; whatever else was sent is left out. */
export const readScoreValues = (values: ScoreValues, rules: CardRules): RowValues =>
  Object.fromEntries(
    readersOf(rules)
      .filter(([column]) => column in values)
      .map(([column, read]) => [column, read((values as Record<string, unknown>)[column])]),
  )

/** What an arrow string comes to in the columns of its distance. */
export function arrowColumns(distance: Distance, arrows: string, { gold, xnine }: CountingLetters) {
  const score = scoreArrowString(arrows, gold, xnine)
  return {
    [`QuD${distance}Arrowstring`]: arrows,
    [`QuD${distance}Score`]: score.score,
    [`QuD${distance}Hits`]: score.hits,
    [`QuD${distance}Gold`]: score.gold,
    [`QuD${distance}Xnine`]: score.xnine,
    [`QuD${distance}Status`]: Number(score.hits > 0),
  }
}

const NOTHING_SHOT = { Score: 0, Hits: 0, Gold: 0, Xnine: 0, Status: 0, Arrowstring: '' }

/** What follows from the values of a distance for its other columns, where nothing is said of them. */
function impliedBy(stored: CardRow, values: ScoreValues, distance: Distance, { letters }: CardRules): RowValues {
  const column = `QuD${distance}Arrowstring` as const
  const score = values[`QuD${distance}Score`]
  if (score === undefined) {
    const arrows = normalizeArrowString(values[column] ?? '')
    // Without arrows before and after, a score that was typed as a whole stands.
    const isShot = Boolean(arrows.trim() || (column in values && stored[column].trim()))
    return isShot ? arrowColumns(distance, arrows, letters) : {}
  }
  if (String(score ?? '').trim()) return { [`QuD${distance}Status`]: 1 }
  return Object.fromEntries(Object.entries(NOTHING_SHOT).map(([kind, value]) => [`QuD${distance}${kind}`, value]))
}

type Sums = Pick<QualificationsRow, 'QuScore' | 'QuHits' | 'QuGold' | 'QuXnine'>
type CardRow = Sums &
  Pick<QualificationsRow, `QuD${Distance}${'Score' | 'Hits' | 'Gold' | 'Xnine' | 'Status' | 'Arrowstring'}`>
const KINDS = ['Score', 'Hits', 'Gold', 'Xnine'] as const

/** Whether any distance was entered; a total that was typed stands only as long as none is. */
export const hasDistanceScores = (row: Pick<QualificationsRow, `QuD${Distance}${'Score' | 'Hits' | 'Status'}`>) =>
  DISTANCES.some((distance) => row[`QuD${distance}Score`] || row[`QuD${distance}Hits`] || row[`QuD${distance}Status`])

/** A total that was typed as a whole; 0 where the distances make it up. */
export const typedTotalOf = (row: Parameters<typeof hasDistanceScores>[0] & Pick<QualificationsRow, 'QuScore'>) =>
  hasDistanceScores(row) ? 0 : row.QuScore

type Shot = Pick<QualificationsRow, `QuD${Distance}${'Score' | 'Arrowstring'}`>

/** Whether its arrows make up the score of a distance. */
export const isSumOfArrows = (row: Shot, distance: Distance) =>
  row[`QuD${distance}Score`] === arrowValue(row[`QuD${distance}Arrowstring`])

/** A distance's score that was typed as a whole; 0 where its arrows make it up. */
export const typedScoreOf = (row: Shot, distance: Distance) =>
  isSumOfArrows(row, distance) ? 0 : row[`QuD${distance}Score`]

/** Whether arrows for a distance would take the place of a score or a total that was typed, which none explain. */
export const holdsTyped = (row: Shot & Pick<QualificationsRow, 'QuScore'>, distance: Distance) =>
  !isSumOfArrows(row, distance) || row.QuScore !== sum(DISTANCES.map((distance) => row[`QuD${distance}Score`]))

/** The sums of the distances; without any, a total that was typed stands. */
export function totalsOf(row: CardRow, before: CardRow, typed: Partial<Sums> = {}): Sums {
  const totals = KINDS.map((kind) => {
    if (hasDistanceScores(row)) return [`Qu${kind}`, sum(DISTANCES.map((distance) => row[`QuD${distance}${kind}`]))]
    return [`Qu${kind}`, typed[`Qu${kind}`] ?? (hasDistanceScores(before) ? 0 : before[`Qu${kind}`])]
  })
  return Object.fromEntries(totals)
}

const isSummed = (column: string) => KINDS.some((kind) => column.endsWith(kind))

/** The columns that change with what was typed of a card. What says nothing of the scores leaves the totals alone. */
export function changeCard(stored: CardRow, values: ScoreValues, rules: CardRules): RowValues {
  const typed = readScoreValues(values, rules)
  const implied = DISTANCES.map((distance) => impliedBy(stored, values, distance, rules))
  const changes: RowValues = Object.assign({}, ...implied, typed)
  if (!Object.keys(changes).some(isSummed)) return changes
  return { ...changes, ...totalsOf({ ...stored, ...changes } as CardRow, stored, typed as Partial<Sums>) }
}

/** The most that the column of MariaDB holds. */
const MOST_ARROWS = 127

/** The arrows of all distances that hit the target. */
const arrowsThatHit = (row: QualificationsRow) =>
  sum(DISTANCES.map((distance) => scoreArrowString(row[`QuD${distance}Arrowstring`]).arrowCount))

const wordsOf = (value: unknown) => (typeof value === 'string' ? value.trimEnd() : value)

/** The marks that a card keeps: a corrected distance is neither confirmed nor signed any more. */
export function keptMarks(
  stored: QualificationsRow,
  changes: RowValues,
): Pick<QualificationsRow, 'QuConfirm' | 'QuSigned'> {
  const row = { ...stored, ...changes } as QualificationsRow
  const isCorrected = (distance: Distance) =>
    ([...KINDS, 'Arrowstring'] as const).some((kind) => {
      const column = `QuD${distance}${kind}` as const
      return wordsOf(row[column]) !== wordsOf(stored[column])
    })
  // A total that was typed stands for all distances.
  const corrected = typedTotalOf(row) === typedTotalOf(stored) ? DISTANCES.filter(isCorrected) : DISTANCES
  const kept = ~sum(corrected.map((distance) => 2 ** distance))
  return { QuConfirm: stored.QuConfirm & kept, QuSigned: stored.QuSigned & kept }
}

/** The columns that change with the arrows of a distance. */
export function changeDistance(
  stored: QualificationsRow,
  distance: Distance,
  arrows: string,
  letters: CountingLetters,
): RowValues {
  const shot = arrowColumns(distance, arrows, letters)
  const row: QualificationsRow = { ...stored, ...shot }
  const changes = { ...shot, ...totalsOf(row, stored) }
  return { ...changes, QuArrow: Math.min(MOST_ARROWS, arrowsThatHit(row)), ...keptMarks(stored, changes) }
}
