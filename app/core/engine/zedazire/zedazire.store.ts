/*
 * Answers what phones can score in a tournament and writes back what they send: distances of
 * qualification cards, match results, confirmations and team advances. The reading methods load
 * cards or duels, filter them and cut the lists to the limits in `MOST`. A qualification score is
 * written inside `rankAfter`, a match result inside `changeBrackets`, and both callbacks check the
 * lock before they change anything. Match results are worked out on the bracket state in memory
 * and last only once `saveState` has run, so a refusal thrown before it leaves the stored bracket
 * as it was.
 */
import type { Database } from '../../db/database'
import type { QualificationsRow, TargetsRow, TournamentRow } from '../../db/schema'
import { updateRows } from '../../db/statements'
import { codedError } from '../../errors'
import { integer } from '../../numbers'
import { hasBye, matchAt, winnerOf } from '../finals/bracket'
import { requireSeenMatch } from '../finals/bracket.store'
import { type BracketDetail, readDetail } from '../finals/bracket-detail'
import { changeBrackets } from '../finals/bracket-draw'
import { loadState, type StoredBrackets, saveState } from '../finals/bracket-state'
import { readEntry, readSides } from '../finals/entered-side'
import { type EnteredSide, enterMatch } from '../finals/match-entry'
import { type Propagation, propagateResult } from '../finals/propagation'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { DISTANCES, type Distance } from '../ranking/distances'
import { rankAfter } from '../ranking/qualification-ranking.store'
import { type Card, readCard } from '../results/card.store'
import { enterArrows } from '../results/entered-arrows'
import { changeCard, changeDistance, keptMarks, typedTotalOf } from '../results/score-card'
import { encodeArrowsToLetters, normalizeArrowString, resolveTargetFaceLetters } from '../scoring/arrows'
import { keepUntouched, requireSeenScore } from '../scoring/placed-arrows'
import { normalizeAccess, readAccess } from './access'
import {
  filterDuels,
  isOpenDuel,
  type MatchDuel,
  type MatchFilters,
  matchPairBase,
  readDuel,
  readDuels,
} from './match-duels'
import {
  type CardFilters,
  entryContext,
  filterCards,
  isQualificationPending,
  isScored,
  liveItem,
  loadCards,
  readQualificationContexts,
  targetContexts,
} from './qualification-cards'
import { cardNamed, type MatchScore, matchEntryOf, type QualificationScore, readNumber } from './score-requests'

const CONTEXT_TYPES = ['target', 'entry', 'qualification', 'match'] as const
export type ContextType = (typeof CONTEXT_TYPES)[number]

/** How many of each kind are answered at most. */
const MOST = { target: 500, entry: 50, qualification: 100, match: 50, liveCards: 20, liveMatches: 10 }

export interface ContextFilters extends CardFilters, MatchFilters {
  tournamentId: number
  type?: string
}

/** What callers find different on the two editions. */
export interface ZedazireEdition {
  /** Ends the sentences of its refusals. */
  fullStop: '' | '.'
  /** Whether a score is answered by its card or match as it stands then, rather than by a receipt. */
  answersContext: boolean
}
export const desktopZedazire: ZedazireEdition = { fullStop: '.', answersContext: false }
export const webZedazire: ZedazireEdition = { fullStop: '', answersContext: true }

interface Duel {
  tournamentId: number
  teamEvent?: number
  eventCode?: string
  pairBase?: number
  matchNoA?: number
}

/**
 * `Propagation` is what the bracket code reports; the other two shapes are made in this store. For
 * team matches the reason tells callers whether a winner is still lacking or `advancePhase` has to
 * be called.
 */
type Moved =
  | Propagation
  | { propagated: true; reason: 'finals-engine' }
  | { propagated: false; reason: 'no-clear-winner' | 'requires-explicit-advance' }

/** A team that wins one of these has no further match to be sent to. */
const isLastMatch = (pairBase: number) => pairBase < 4

/** What judges and scorers see and enter on their phones. */
export function createZedazireStore(db: Database, { fullStop, answersContext }: ZedazireEdition = desktopZedazire) {
  // Only builds the error, so callers have to throw it. `notANumber` already carries the full stop
  // and must go into a plain `Error`, or the stop would be doubled.
  const refuse = (text: string) => new Error(text + fullStop)
  const notANumber = `Invalid numeric value${fullStop}`

  /** The match that a request names; `what` it is about stands in the refusal. */
  function readPlace({ teamEvent, eventCode, pairBase, matchNoA }: Duel, what: string) {
    const code = String(eventCode ?? '').trim()
    // `pairBase` wins over `matchNoA` when both are sent. With neither, the number is 0 and
    // passes, which `match` relies on, as it needs only the event; `confirmMatch` therefore checks
    // by itself that a match was named.
    const matchNo = integer(pairBase) ?? integer(matchNoA) ?? 0
    if (!code || matchNo < 0) throw refuse(`Invalid ${what} payload`)
    // The number 1 and the text "1" both mean teams; anything else, a missing value included,
    // means individuals.
    const isTeam = Number(teamEvent) === 1
    return { isTeam, teamEvent: Number(isTeam), eventCode: code, pairBase: matchPairBase(matchNo) }
  }

  /** All arrows of a distance, as their printed values stand for letters of the archer's face. */
  async function encodeArrows(db: Database, QuId: number, distance: Distance, arrows: readonly string[]) {
    // A column name cannot be bound as a parameter, so the distance is written into the SQL.
    // `writeQualificationScore` admits only members of `DISTANCES` before this runs. Without a
    // matching face the row is undefined and is handed on as such.
    const [face] = await db.query<TargetsRow>(
      `SELECT Targets.* FROM Entries JOIN TargetFaces ON TfTournament = EnTournament AND TfId = EnTargetFace
         JOIN Targets ON TarId = TfT${distance} WHERE EnId = ?`,
      [QuId],
    )
    return encodeArrowsToLetters(
      arrows.map(String),
      resolveTargetFaceLetters(face as Record<string, unknown> | undefined),
    )
  }

  /** The columns that change with what was sent of a distance. */
  async function changesOf(db: Database, card: Card, distance: Distance, score: QualificationScore) {
    // Three kinds of input are tried in turn: a full list of arrows, arrows placed one by one,
    // then typed sums. An empty result means that no score column changes, though the caller still
    // writes the confirmation and the timestamp.
    const { row, layoutOf, letters } = card
    const { arrows, arrowString, told, was } = score
    const { ends, arrows: perEnd } = layoutOf(distance)
    // Makes pairs of column and number, so `xnine` of distance 2 becomes `QuD2Xnine`. Values that
    // were not sent are left out, which keeps their columns out of the update.
    const typed = (['score', 'hits', 'gold', 'xnine'] as const).flatMap((name) => {
      const number = readNumber(score[name], notANumber)
      return number === undefined ? [] : [[`QuD${distance}${name[0]!.toUpperCase()}${name.slice(1)}`, number]]
    })
    if (Array.isArray(arrows)) {
      const sent = await encodeArrows(db, row.QuId, distance, arrows)
      const stored = row[`QuD${distance}Arrowstring`]
      // With `told`, the stored arrows are merged with the sent ones, so that arrows entered
      // meanwhile by others can stay. Without it, what was sent stands for the whole distance.
      const kept = told ? keepUntouched(stored, sent, told) : sent
      // Whoever changes nothing takes back no sum that was typed meanwhile.
      if (told && kept.trimEnd() === stored.trimEnd() && isScored(row, distance)) return {}
      // Without any arrow, there is no correction to keep.
      const shot = stored.trim() ? kept : sent
      // The length handed on is that of the whole distance: 10 ends of 3 arrows give 30.
      return changeDistance(row, distance, normalizeArrowString(shot, ends * perEnd), letters)
    }
    // Whoever confirms a card names what he sees there, and changes nothing.
    const placed = arrows ?? (score.confirm && !typed.length ? was?.arrows : undefined)
    if (placed) {
      // This runs for a mere confirmation too, so whatever `enterArrows` refuses also stops the
      // confirmation. Its result is then dropped and no score column is touched.
      const shot = enterArrows(row, distance, { arrows: placed, was }, ends * perEnd)
      return arrows ? changeDistance(row, distance, shot, letters) : {}
    }
    // Without arrows a total is required, so hits or golds alone are refused. The same holds for a
    // confirmation that names neither arrows nor the arrows seen before.
    if (readNumber(score.score, notANumber) === undefined) throw new Error(notANumber)
    const stored = {
      score: row[`QuD${distance}Score`],
      gold: row[`QuD${distance}Gold`],
      xnine: row[`QuD${distance}Xnine`],
      typedTotal: typedTotalOf(row),
    }
    const { score: points, gold, xnine } = score
    // The typed total counts as 0 where `was` does not mention it; a value in `was` overrides that
    // default because it is spread later. The check has to come before the changes are worked out,
    // since it compares with the stored values.
    requireSeenScore(stored, { score: points, gold, xnine, typedTotal: 0, was: was && { typedTotal: 0, ...was } })
    // A sent arrow string is spread last and so wins over whatever `changeCard` gives for that
    // column.
    const changes = {
      ...changeCard(row, Object.fromEntries(typed), card),
      ...(arrowString !== undefined && { [`QuD${distance}Arrowstring`]: String(arrowString).trim() }),
    }
    return { ...changes, ...keptMarks(row, changes) }
  }

  async function cardContext(tournamentId: number, QuId: number) {
    // All cards of the tournament are loaded, though one is wanted, because
    // `readQualificationContexts` takes the whole set beside the chosen rows. Loading them afresh
    // after the write makes the answer show the new score.
    const cards = await loadCards(db, tournamentId)
    const own = cards.rows.filter((row) => row.QuId === QuId)
    return (await readQualificationContexts(db, tournamentId, cards, own)).contexts[0]
  }

  async function contexts(type: ContextType, { tournamentId, ...filters }: ContextFilters) {
    if (type === 'match') {
      const { matchNo = 0, eventCode = '', teamEvent } = filters
      // All three values are needed to name one match. A match number of 0 counts as not named and
      // leads to the filtered list.
      const isNamed = matchNo > 0 && eventCode !== '' && teamEvent !== undefined
      if (isNamed) return { contexts: await readDuel(db, tournamentId, { matchNo, eventCode, teamEvent }) }
      const duels = filterDuels(await readDuels(db, tournamentId), filters)
      // What is still to be scored comes first, so that a long list never lacks it.
      const isFirst = (duel: MatchDuel) => Number(!isOpenDuel(duel))
      // Open duels get 0 and the others 1, and the sort is stable, so each group keeps its order.
      // Of 60 duels with 20 open ones at the end, all 20 are answered, followed by the first 30
      // others.
      return { contexts: duels.sort((a, b) => isFirst(a) - isFirst(b)).slice(0, MOST.match) }
    }
    const cards = await loadCards(db, tournamentId)
    const rows = filterCards(cards.rows, filters)
    // The limit counts the targets built from the rows, not the archers, so it is applied after
    // `targetContexts`.
    if (type === 'target') return { contexts: targetContexts(cards, rows).slice(0, MOST.target) }
    if (type === 'qualification') {
      // Here the rows are cut first, so that contexts are read for at most 100 cards.
      return readQualificationContexts(db, tournamentId, cards, rows.slice(0, MOST.qualification))
    }
    // The second name decides only where the first is equal. `toSorted` makes a copy and leaves
    // the loaded rows in their order; sorting before the cut makes the 50 answered the first by
    // name.
    const byName = rows.toSorted(
      (a, b) => a.EnFirstName.localeCompare(b.EnFirstName) || a.EnName.localeCompare(b.EnName),
    )
    return { contexts: byName.slice(0, MOST.entry).map(entryContext) }
  }

  return {
    /** What is still to be scored, archers before matches. */
    async live({ tournamentId }: { tournamentId: number }) {
      const [[tournament = null], access, cards, duels] = await Promise.all([
        db.query<Pick<TournamentRow, 'ToId' | 'ToCode' | 'ToName'>>(
          'SELECT ToId, ToCode, ToName FROM Tournament WHERE ToId = ?',
          [tournamentId],
        ),
        readAccess(db, tournamentId),
        loadCards(db, tournamentId),
        readDuels(db, tournamentId),
      ])
      const pending = cards.rows.filter((row) => isQualificationPending(row, cards))
      // Whoever waits for an opponent has nothing to be scored yet.
      const open = duels.filter((duel) => isOpenDuel(duel) && duel.sides.length > 1)
      // The list is capped but the summary counts everything: 35 pending cards and 12 open matches
      // give 30 items and a `pending` of 47.
      return {
        tournament,
        access,
        needsScoring: [...pending.slice(0, MOST.liveCards).map(liveItem), ...open.slice(0, MOST.liveMatches)],
        summary: {
          pending: pending.length + open.length,
          qualificationPending: pending.length,
          matchPending: open.length,
        },
      }
    },

    /** Targets, archers, cards or matches to choose from, and what the cards are shot at. */
    async scoringContext({ type, ...filters }: ContextFilters) {
      // A missing or unknown type falls back to targets, and the answer names the type that was
      // really used.
      const contextType = CONTEXT_TYPES.find((one) => one === type) ?? 'target'
      return { contextType, ...(await contexts(contextType, { ...filters })) }
    },

    /** The event of a match, with all that is needed to score it. */
    async match({ tournamentId, ...duel }: Omit<Duel, 'pairBase' | 'matchNoA'>): Promise<BracketDetail> {
      const { isTeam, eventCode } = readPlace({ tournamentId, ...duel }, 'match')
      return readDetail(db, await loadState(db, tournamentId, isTeam, eventCode), false)
    },

    async info({ tournamentId }: { tournamentId: number }) {
      const count = async (sql: string) => (await db.query<{ n: number }>(sql, [tournamentId]))[0]?.n ?? 0
      // Without a tournament the access is the default one and is not read from the database; the
      // counts are still queried.
      const access = tournamentId ? await readAccess(db, tournamentId) : normalizeAccess()
      return {
        message: access.message,
        access,
        scoringTables: {
          qualifications: await count(
            'SELECT COUNT(*) AS n FROM Qualifications JOIN Entries ON EnId = QuId WHERE EnTournament = ?',
          ),
          individualMatches: await count('SELECT COUNT(*) AS n FROM Finals WHERE FinTournament = ?'),
          teamMatches: await count('SELECT COUNT(*) AS n FROM TeamFinals WHERE TfTournament = ?'),
        },
      }
    },

    /** Writes what a phone sends of one distance, and marks it as confirmed where that is asked for. */
    async writeQualificationScore(score: QualificationScore) {
      const { tournamentId, confirm } = score
      const { QuId, distance } = cardNamed(score)
      if (!QuId || !DISTANCES.includes(distance)) throw refuse('Invalid qualification score payload')
      // The inner `db` hides the store's own. The lock check, the reading and the update must all
      // go through it to belong to the work that `rankAfter` wraps.
      const { result: points, takenBack } = await rankAfter(db, tournamentId, async (db) => {
        await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
        const card = await readCard(db, tournamentId, QuId)
        if (!card) {
          const text = `Qualification not found for this tournament${fullStop}`
          throw codedError('NOT_FOUND', text, { status: 404, reason: 'archerGone' })
        }
        const changes = await changesOf(db, card, distance, score)
        const row: QualificationsRow = { ...card.row, ...changes }
        // Each distance has its own bit, and bit 0 stays unused here. Confirming distance 3 on a
        // card that holds 2 gives 2 | 8 = 10; confirming it again changes nothing.
        const QuConfirm = confirm ? row.QuConfirm | (2 ** distance) : row.QuConfirm
        await db.transaction([updateRows('Qualifications', { ...changes, QuConfirm, QuTimestamp: card.now }, { QuId })])
        return row[`QuD${distance}Score`]
      })
      const context = answersContext ? await cardContext(tournamentId, QuId) : undefined
      return { ok: true as const, ...(context ?? { qualificationId: QuId, distance, score: points }), takenBack }
    },

    /**
     * Enters a match. The winner of a team match goes on when somebody sends him; whoever has gone on and no longer wins
     * is taken back at once.
     */
    async writeMatchScore({ confirm, was, ...score }: MatchScore) {
      const { tournamentId, sides } = score
      const { isTeam, ...place } = readPlace(score, 'match score')
      const { eventCode, pairBase } = place
      if (!Array.isArray(sides) || !sides.length) throw refuse('Invalid match score payload')
      const isOfPair = ({ matchNo }: { matchNo: number }) => matchPairBase(Number(matchNo)) === pairBase
      // One side of the pair is enough; the opponent's may be missing.
      if (!sides.some(isOfPair)) throw new Error('Missing match side scores')

      const propagation = await changeBrackets(
        db,
        tournamentId,
        isTeam,
        eventCode,
        async (db, brackets): Promise<Moved> => {
          await assertUnlocked(db, tournamentId, LOCK_BITS[isTeam ? 'teamFinals' : 'individualFinals'])
          const { state } = brackets
          const match = matchAt(state, pairBase)
          if (!match || hasBye(match)) throw codedError('MATCH_BYE', 'This match is a bye.', { status: 409 })
          const [face] = await db.query<TargetsRow>('SELECT * FROM Targets WHERE TarId = ?', [
            state.event.EvFinalTargetType,
          ])
          const entry = matchEntryOf(score, state, match, { face, refusal: notANumber })
          // The comparison with what the phone saw must come before `enterMatch`, which changes
          // the very state that is compared.
          requireSeenMatch(brackets, pairBase, { ...entry, was: was && readEntry(was) })
          // Held are team matches that have a next one: a team match at pair base 8 is held, one
          // at 2 is not, and no individual match is.
          enterMatch(state, pairBase, { ...entry, isHeld: isTeam && !isLastMatch(pairBase) })
          const isDecided = winnerOf(match) !== undefined
          // A confirmed match counts as over, whatever its score.
          if (confirm && isDecided) for (const side of match) Object.assign(side, { FinConfirmed: 1, FinStatus: 1 })
          await saveState(db, brackets)
          if (!isTeam) return { propagated: true, reason: 'finals-engine' }
          if (!isDecided) return { propagated: false, reason: 'no-clear-winner' }
          // Pair base 2 gives phase 1, and 0 gives phase 0.
          return isLastMatch(pairBase)
            ? { propagated: false, reason: 'final-or-no-next-phase', phase: pairBase / 2 }
            : { propagated: false, reason: 'requires-explicit-advance' }
        },
      )
      const [duel] = answersContext ? await readDuel(db, tournamentId, { ...place, matchNo: pairBase }) : []
      return { ok: true as const, ...(duel ?? place), propagation }
    },

    /** Marks a side of a match as confirmed, or without its number both: that of those whom `sides` names. */
    async confirmMatch({ matchNo, sides, ...duel }: Duel & { matchNo?: number; sides?: readonly EnteredSide[] }) {
      const { isTeam, teamEvent, eventCode, pairBase } = readPlace(duel, 'match confirmation')
      const own = integer(matchNo)
      const isNamed = own !== undefined || integer(duel.pairBase) !== undefined
      if (!isNamed || (own ?? 0) < 0) throw refuse('Invalid match confirmation payload')
      // The rows are updated directly here, so team columns need their own prefix, whereas the
      // loaded bracket state uses `Fin` names for teams too.
      const [table, prefix] = isTeam ? ['TeamFinals', 'Tf'] : ['Finals', 'Fin']
      const confirmed = { [`${prefix}Confirmed`]: 1, [`${prefix}Status`]: 1 }
      // Without a match number both rows of the pair are marked in one transaction, such as 8 and
      // 9 for pair base 8.
      const mark = (db: Database) =>
        db.transaction(
          (own === undefined ? [pairBase, pairBase + 1] : [own]).map((number) =>
            updateRows(table, confirmed, {
              [`${prefix}Tournament`]: duel.tournamentId,
              [`${prefix}Event`]: eventCode,
              [`${prefix}MatchNo`]: number,
            }),
          ),
        )
      const markSeen = (db: Database, brackets: StoredBrackets) => {
        // If the sides no longer match those the caller saw, the error thrown here keeps `mark`
        // from running.
        requireSeenMatch(brackets, pairBase, { sides: readSides(sides) })
        return mark(db)
      }
      await (sides ? changeBrackets(db, duel.tournamentId, isTeam, eventCode, markSeen) : mark(db))
      return { ok: true as const, teamEvent, eventCode, matchNo: own ?? pairBase }
    },

    /** Sends the winner of a confirmed team match on. Archers have gone on by themselves. */
    async advancePhase(duel: Duel) {
      const { isTeam, ...place } = readPlace(duel, 'advance-phase')
      const { eventCode, pairBase } = place
      const advance = () =>
        changeBrackets(db, duel.tournamentId, true, eventCode, async (db, brackets): Promise<Moved> => {
          const match = matchAt(brackets.state, pairBase)
          // A match that is not found is refused like an unconfirmed one, unless it is a last
          // match, for which no confirmation is asked.
          if (!isLastMatch(pairBase) && !match?.every(({ FinConfirmed }) => FinConfirmed)) {
            throw codedError('MATCH_NOT_CONFIRMED', 'finals.errors.matchNotConfirmed', { status: 409 })
          }
          const winner = match && winnerOf(match)
          // Returning before `saveState` leaves the bracket untouched when nobody has won.
          if (!winner) return { propagated: false, reason: 'no-clear-winner' }
          const propagation = propagateResult(brackets.state, pairBase, winner.FinMatchNo)
          await saveState(db, brackets)
          return propagation
        })
      const propagation: Moved = isTeam ? await advance() : { propagated: true, reason: 'finals-engine' }
      return { ok: true as const, ...place, propagation }
    },
  }
}
export type ZedazireStore = ReturnType<typeof createZedazireStore>
