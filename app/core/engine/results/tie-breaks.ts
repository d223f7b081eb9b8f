/*
 * Turns an archer's tie-break into stored columns and back. On the way in, tieBreakStatements
 * finds the row by tieBreakId and lets tieBreakColumns check and encode the values for
 * Qualifications, while the closest mark goes to QuTieBreakExtra. On the way out, readTieBreaks
 * joins both tables, and tieBreakRecord gives the columns the field names of an item again.
 */
import type { Database } from '../../db/database'
import type { QualificationsRow, QuTieBreakExtraRow } from '../../db/schema'
import { placeholders, type RowValues, updateRows, upsertRow } from '../../db/statements'
import { integer } from '../../numbers'
import { arrowValue, encodeArrowsToLetters, letterOf } from '../scoring/arrows'
import type { TieBreakItem, TieBreakRecord } from './score-change'

/**
 * QuTbClosest comes from a left join: an archer without a row in QuTieBreakExtra reads as 0, so as
 * not closest.
 */
type Stored = Pick<QualificationsRow, 'QuId' | 'QuGold' | 'QuXnine' | 'QuTieBreaker3' | 'QuTieBreak'> &
  Pick<QuTieBreakExtraRow, 'QuTbClosest'>

/** The tie-break values of the archers, those of the competition alone. */
export const readTieBreaks = (db: Database, tournamentId: number, ids: readonly number[]) =>
  db.query<Stored>(
    `SELECT Qualifications.QuId, QuGold, QuXnine, QuTieBreaker3, QuTieBreak, COALESCE(QuTbClosest, 0) AS QuTbClosest
     FROM Entries JOIN Qualifications ON Qualifications.QuId = EnId
       LEFT JOIN QuTieBreakExtra ON QuTieBreakExtra.QuId = EnId
     WHERE EnTournament = ? AND EnId IN (${placeholders(ids)})`,
    [tournamentId, ...ids],
  )

const MOST_ARROWS = 3

/** The tie-breaks under the names by which they are saved, so that whoever changed them can go back. */
export const tieBreakRecord = ({ QuId, QuGold, QuXnine, QuTieBreaker3, QuTieBreak, QuTbClosest }: Stored) => ({
  QuId,
  tieBreak1: QuGold,
  tieBreak2: QuXnine,
  shootOffValue: QuTieBreaker3,
  soArrows: [...QuTieBreak.slice(0, MOST_ARROWS)].map((arrow) => letterOf(arrow.toUpperCase())?.print ?? ''),
  closest: QuTbClosest === 1,
})

/**
 * With || an id of 0 counts as none and EnId is tried next; 0 comes out when neither gives a
 * number.
 */
export const tieBreakId = ({ QuId, EnId }: TieBreakItem) => integer(QuId) || integer(EnId) || 0

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** The statements that store an archer's tie-break. */
export function tieBreakStatements(dialect: Database['dialect'], item: TieBreakItem, stamp: RowValues) {
  const QuId = tieBreakId(item)
  return [
    updateRows('Qualifications', { ...tieBreakColumns(item), ...stamp }, { QuId }),
    upsertRow(dialect, 'QuTieBreakExtra', { QuId, QuTbClosest: Number(item.closest === true) }, ['QuId']),
  ]
}

/** What is stored of an archer's tie-break. */
export function tieBreakColumns(item: TieBreakItem) {
  const { tieBreak1, tieBreak2, shootOffValue, soArrow1, soArrow2, soArrow3 } = item
  // Number('abc') is NaN and throws here, before any statement is built. Blank values pass and are
  // stored as 0.
  for (const value of [tieBreak1, tieBreak2, shootOffValue]) {
    if (isGiven(value) && !Number.isFinite(Number(value))) throw new Error('Invalid tie-break value')
  }
  // Blanks go before encoding, so arrows given first and third are stored as the first two
  // letters.
  const arrows = encodeArrowsToLetters([soArrow1, soArrow2, soArrow3].filter(isGiven).map(String))
  if (arrows.includes(' ')) throw new Error('Invalid shoot-off arrow value')
  // Arrows outrank a typed value: shootOffValue counts only where no arrow is given.
  return {
    QuGold: integer(tieBreak1) ?? 0,
    QuXnine: integer(tieBreak2) ?? 0,
    QuTieBreaker3: arrows ? arrowValue(arrows) : (integer(shootOffValue) ?? 0),
    QuTieBreak: arrows,
  }
}

/** The tie-breaks of several archers by their ids. */
export const tieBreaksById = (stored: readonly Stored[]): Record<number, TieBreakRecord> =>
  Object.fromEntries(stored.map(({ QuId, ...row }) => [QuId, withoutId(tieBreakRecord({ QuId, ...row }))]))

const withoutId = ({ QuId, ...record }: ReturnType<typeof tieBreakRecord>) => record
