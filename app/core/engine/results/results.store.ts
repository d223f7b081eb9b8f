/*
 * Reads and writes the qualification scores of a competition. A write first checks its ids, then
 * waits for its turn in rankAfter, and only there looks at the lock and reads what is stored. From
 * that it works out the changed columns and writes them in one transaction. Saves of a card or a
 * distance then read the row anew for their answer, while tie-breaks answer with the values they
 * replaced. The edition decides the error texts, the listed columns and how whole arrow strings
 * are fitted.
 */
import type { Database } from '../../db/database'
import type { QualificationsRow } from '../../db/schema'
import { type RowValues, updateRows } from '../../db/statements'
import { badRequest, codedError } from '../../errors'
import { integer } from '../../numbers'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { requireSeen } from '../operations/seen'
import { DISTANCES, type Distance } from '../ranking/distances'
import { rankAfter } from '../ranking/qualification-ranking.store'
import { normalizeArrowString } from '../scoring/arrows'
import { requireSeenScore } from '../scoring/placed-arrows'
import { placeNumber } from '../sessions/session-places'
import { type Card, readCard } from './card.store'
import { enterArrows } from './entered-arrows'
import { readTiedEvents } from './pending-ties'
import { changeCard, changeDistance, hasDistanceScores, keptMarks, readScoreValues, typedTotalOf } from './score-card'
import type { ArrowsChange, ScoreChange, ScoreValues, TieBreakChange } from './score-change'
import { type ListedEntries, readQualifications, readScoreRows, type SerieRow, serieColumns } from './score-rows'
import {
  readTieBreaks,
  tieBreakColumns,
  tieBreakId,
  tieBreakRecord,
  tieBreakStatements,
  tieBreaksById,
} from './tie-breaks'

/** What callers find different on the two editions. */
export interface ResultsEdition {
  listed: ListedEntries
  /** Whether a whole arrow string is cut or filled up to the distance's arrows. */
  fitsArrows: boolean
  /**
   * noId serves card and tie-break saves; noDistance covers both a missing id and an unknown
   * distance when arrows are saved.
   */
  texts: Record<'noId' | 'noDistance' | 'notFound' | 'noItems' | 'itemsNotFound', string>
}

export const desktopResults: ResultsEdition = {
  listed: { columns: 'Entries.*', all: true },
  fitsArrows: false,
  texts: {
    noId: 'results.errors.missingQualificationId',
    noDistance: 'results.errors.missingQualificationId',
    notFound: 'results.errors.missingQualificationId',
    noItems: 'results.tie.errors.emptyPayload',
    itemsNotFound: 'results.tie.errors.notFound',
  },
}

const NOT_FOUND = 'Qualification not found for this tournament'

export const webResults: ResultsEdition = {
  listed: {
    columns: 'EnId, EnCode, EnName, EnFirstName, EnDivision, EnClass, EnTournament, EnAthlete, EnCountry',
    all: false,
  },
  fitsArrows: true,
  texts: {
    noId: 'Missing QuId',
    noDistance: 'Missing QuId or invalid serie',
    notFound: NOT_FOUND,
    noItems: 'Missing tie-break payload',
    itemsNotFound: NOT_FOUND,
  },
}

/**
 * The cast only satisfies the signature of includes; any value may be passed, and undefined or
 * null gives false.
 */
const isDistance = (value: unknown): value is Distance => DISTANCES.includes(value as Distance)

/** Refuses to replace what the sender of a change has not seen, be it a typed total in whose place a distance comes. */
function requireSeenCard(
  card: Card,
  changes: RowValues,
  { was = {}, ...values }: ScoreValues & Pick<ScoreChange, 'was'>,
) {
  // With a stored total of 540 and no distances, a change that enters 280 for the first distance
  // makes the sums take over, so 540 goes into the comparison. If distances already make up the
  // total, this is 0.
  const typedTotal = hasDistanceScores({ ...card.row, ...changes }) ? typedTotalOf(card.row) : 0
  // What was seen passes through the same readers as the new values, so a mere difference in
  // notation, such as a letter "a" for "A", does not count as a conflict.
  const seen = { ...readScoreValues(was, card), typedTotal: was.typedTotal ?? 0 }
  requireSeenScore({ ...card.row, typedTotal }, { ...readScoreValues(values, card), typedTotal: 0, was: seen })
}

/** The scores of a competition's qualification. */
export function createResultsStore(db: Database, { listed, fitsArrows, texts }: ResultsEdition = desktopResults) {
  /** Whoever locks the phase may have come first while a save waited for its turn. */
  const write = <Result>(tournamentId: number, work: (db: Database) => Promise<Result>) =>
    rankAfter(db, tournamentId, async (db) => {
      // This has to run inside the turn: a check made before waiting would miss a lock set in the
      // meantime.
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      return work(db)
    })

  // Called within the turn, so an archer who was removed while the save waited is noticed before
  // anything is written.
  async function requireCard(db: Database, tournamentId: number, QuId: number) {
    const card = await readCard(db, tournamentId, QuId)
    if (!card) throw codedError('NOT_FOUND', texts.notFound, { status: 404, reason: 'archerGone' })
    return card
  }

  // Runs after the write has finished, so the row may already show a later save of someone else.
  async function answer(tournamentId: number, QuId: number) {
    const [row] = await readQualifications(db, listed, { tournamentId, QuId })
    return { ok: true as const, ...row! }
  }

  return {
    list: (tournamentId: number) => readQualifications(db, listed, { tournamentId }),

    async listBySessionSerie(tournamentId: number, session: number, serie: number) {
      // A 0 counts as missing here, so archers without a session cannot be listed this way.
      if (!session || !serie) throw badRequest('Invalid tournamentId, session or serie')
      if (!isDistance(serie)) throw new Error('Invalid serie')
      // The distance becomes part of the SQL text, not a parameter, so it must have passed
      // isDistance: 2 selects QuD2Score AS SerieScore.
      return readQualifications<SerieRow>(db, listed, { tournamentId, session }, serieColumns(serie))
    },

    /** The archers with their scores, as whoever enters them sees them. */
    scores: (tournamentId: number, { session }: { session?: number } = {}) => readScoreRows(db, tournamentId, session),

    /** The events whose brackets wait for a tie to be settled. */
    tiedEvents: (tournamentId: number) => readTiedEvents(db, tournamentId),

    /** Writes what was typed of an archer's card, or his mark of an invalid result; the rest stays. */
    async set(tournamentId: number, { was, ...values }: ScoreChange) {
      const QuId = integer(values.QuId)
      if (!QuId) throw new Error(texts.noId)
      const { takenBack } = await write(tournamentId, async (db) => {
        const card = await requireCard(db, tournamentId, QuId)
        const changes = changeCard(card.row, values, card)
        // Senders who leave out what they saw skip the comparison, and their values replace
        // whatever is stored.
        if (was) requireSeenCard(card, changes, { ...values, was })
        // Works on the finished changes, totals included. Correcting distance 1 clears the bit 2
        // ** 1, so a stored QuConfirm of 6 becomes 4.
        Object.assign(changes, keptMarks(card.row, changes))
        // A change may name only the letter, so the stored row supplies the other parts of the
        // place.
        const { QuSession, QuTarget, QuLetter } = { ...card.row, ...changes } as QualificationsRow
        // Derived anew on each save to stay in step with its three parts; without a session or a
        // target it is emptied.
        const QuTargetNo = QuSession > 0 && QuTarget > 0 ? placeNumber(QuSession, QuTarget, QuLetter) : ''
        await db.transaction([
          updateRows('Qualifications', { ...changes, QuTargetNo, QuTimestamp: card.now }, { QuId }),
        ])
      })
      return { ...(await answer(tournamentId, QuId)), takenBack }
    },

    /** Writes some arrows of a distance, or all of them, and scores it by them. */
    async setArrowString(tournamentId: number, change: ArrowsChange) {
      // QuId equals EnId in the joins, so either names the archer, and a QuId of 0 falls through
      // to EnId.
      const QuId = integer(change.QuId) || integer(change.EnId)
      // Unlike the id, a serie of 0 does not fall through to distance.
      const serie = integer(change.serie) ?? integer(change.distance)
      if (!QuId || !isDistance(serie)) throw new Error(texts.noDistance)
      const { result: arrowString, takenBack } = await write(tournamentId, async (db) => {
        const { row, layoutOf, letters, now } = await requireCard(db, tournamentId, QuId)
        const { ends, arrows } = layoutOf(serie)
        // Single arrows need a layout to have places in, for instance 6 ends of 3 arrows for 18
        // places. A whole string can do without one unless the edition fits it to that length.
        if (!(ends * arrows) && (fitsArrows || change.arrows)) throw new Error('Invalid distance arrow layout')
        const shot = change.arrows
          ? enterArrows(row, serie, change, ends * arrows)
          : normalizeArrowString(String(change.arrowString ?? change.arrowstring ?? ''), fitsArrows ? ends * arrows : 0)
        // Besides the distance's own columns this brings new totals, the arrow count and the marks
        // that remain, so they are all written together.
        const changes = { ...changeDistance(row, serie, shot, letters), QuTimestamp: now }
        await db.transaction([updateRows('Qualifications', changes, { QuId })])
        return shot
      })
      return { ...(await answer(tournamentId, QuId)), serie, arrowString, takenBack }
    },

    /** Writes the tie-break values of tied archers, all or none, and answers the former ones. */
    async saveTieBreaks(tournamentId: number, { items = [], was }: TieBreakChange) {
      if (!items.length) throw new Error(texts.noItems)
      const ids = items.map(tieBreakId)
      // One item without an id refuses the whole list before it takes a turn.
      if (ids.includes(0)) throw new Error(texts.noId)
      const { result, takenBack } = await write(tournamentId, async (db) => {
        const stored = await readTieBreaks(db, tournamentId, ids)
        // Finding two archers for three items refuses all three, which keeps the save all or none.
        if (stored.length !== items.length) throw new Error(texts.itemsNotFound)
        // Brings the new values into the shape of the stored rows for the comparison; only a
        // closest of true becomes 1, a missing one 0.
        const next = items.map((item) => ({
          QuId: tieBreakId(item),
          ...tieBreakColumns(item),
          QuTbClosest: Number(item.closest === true),
        }))
        requireSeen({ items: tieBreaksById(stored) }, { items: tieBreaksById(next), was })
        // The database's clock is read once, so all archers of this save get the same timestamp.
        const [{ now } = { now: '' }] = await db.query<{ now: string }>('SELECT CURRENT_TIMESTAMP AS now')
        await db.transaction(items.flatMap((item) => tieBreakStatements(db.dialect, item, { QuTimestamp: now })))
        // These rows were read before the transaction, so they still hold the former values.
        return { ok: true as const, items: items.length, previous: stored.map(tieBreakRecord) }
      })
      return { ...result, takenBack }
    },
  }
}
export type ResultsStore = ReturnType<typeof createResultsStore>
