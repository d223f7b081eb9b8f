/*
 * Brings the scores of devices onto the qualification cards, either from rows staged in `IskData`
 * or from a code that was read. `receiveEnds` tries the ends against an `Office`, a working copy
 * of the cards and kept ends, and marks those it refuses with a reason. `takeScores` frames each
 * import: it checks the lock, lets its callback change the office in memory, saves the changes and
 * ranks if the settings ask for it. Ends that need a decision stay staged; `importStatus` lists
 * them with ids, by which they are later assigned or dropped.
 */
import { groupBy, sum } from '../../collections'
import type { Database } from '../../db/database'
import { currentSqlDateTime } from '../../db/date-time'
import { noneWhereMissing } from '../../db/missing'
import { rowOf } from '../../db/rows'
import type { EntriesRow, IskDataRow, IskDevicesRow, MwDeviceEndsRow } from '../../db/schema'
import { IskData } from '../../db/schema/devices'
import { codedError } from '../../errors'
import type { Fields } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { archerName, placeLabel, writePlace } from '../names'
import { DISTANCES } from '../ranking/distances'
import { rankAfter, rankingLock } from '../ranking/qualification-ranking.store'
import { type Card, readCards } from '../results/card.store'
import { placeNumber } from '../sessions/session-places'
import type { ParameterValues } from '../settings/parameters'
import { openCards } from './device-cards'
import { parseOfflinePayload } from './device-codes'
import { type Competition, changeDeviceParams, deviceParams, lockedIn, lockKey } from './device-params'
import { openKept } from './kept-ends'
import { anyRecalcWanted, CALC_PARAMS, normalizeCalcModes } from './recalculation'
import { isDecidable, type Reason, receiveEnds, type SentEnd } from './sent-ends'
import { countShot } from './staged-arrows'
import { deleteStaged, readStaged, stagedName, stageRow } from './staged-rows'
import { dropWaiting, takeWaiting, type Waiting, waitingAmong } from './waiting-ends'

/**
 * `CALC_PARAMS` maps each mode to the name of its stored parameter. This reads in that direction,
 * and `saveCalcModes` writes back by the same map.
 */
const calcModesIn = ({ value }: ParameterValues) =>
  normalizeCalcModes(Object.fromEntries(Object.entries(CALC_PARAMS).map(([key, name]) => [key, value(name)])))

/**
 * One entry of `rows` in a `sendall` payload, taken from the parser's own type so that both stay
 * in step.
 */
type OfflineDistance = Extract<ReturnType<typeof parseOfflinePayload>, { kind: 'sendall' }>['rows'][number]

/** A distance from the code of a device, as if it had sent it. */
const wholeDistance = (
  tournamentId: number,
  device: string,
  { session, target, letter, distance, arrowString, signed }: OfflineDistance,
) =>
  rowOf(IskData, {
    IskDtTournament: tournamentId,
    IskDtType: 'Q',
    IskDtSession: session,
    IskDtDistance: distance,
    IskDtTargetNo: placeNumber(session, target, letter),
    IskDtArrowstring: arrowString,
    IskDtIsSigned: Number(signed),
    IskDtDevice: device,
    IskDtUpdate: currentSqlDateTime(),
  })

/** The scores that Ianseo's devices send, on their way onto the archers' cards. */
export function createDeviceScoresStore(db: Database) {
  async function readTournament(db: Database, tournamentId: number) {
    const [tournament] = await db.query<{ ToCode: string; ToNumDist: number }>(
      'SELECT ToCode, ToNumDist FROM Tournament WHERE ToId = ?',
      [tournamentId],
    )
    const { ToCode = '', ToNumDist = 0 } = tournament ?? {}
    // Without a tournament, or with 0 distances stored, all known distances are allowed.
    return { code: ToCode, distances: ToNumDist || DISTANCES.length }
  }

  /** Reads the cards, with what has come from their places. Each call of what it answers begins from there. */
  async function readOffice(db: Database, tournamentId: number) {
    const { distances } = await readTournament(db, tournamentId)
    const stored = await readCards(db, tournamentId)
    const ends = await db.query<MwDeviceEndsRow>('SELECT * FROM MwDeviceEnds WHERE DeTournament = ?', [tournamentId])
    // Answers a function because `openCards` copies the rows: each call gives an office without
    // the changes made in another, and no query is repeated.
    return () => {
      const cards = openCards(stored, distances)
      return { cards, kept: openKept(tournamentId, ends, cards) }
    }
  }

  /** How archers are called on the screen, by their ids. */
  async function readNames(db: Database, tournamentId: number) {
    const archers = await db.query<Pick<EntriesRow, 'EnId' | 'EnFirstName' | 'EnName' | 'EnCode'>>(
      'SELECT EnId, EnFirstName, EnName, EnCode FROM Entries WHERE EnTournament = ?',
      [tournamentId],
    )
    const names = new Map(archers.map((archer) => [archer.EnId, archerName(archer)]))
    // `QuId` and `EnId` are the same number for an archer. The assertion relies on each card
    // having an entry in this competition.
    return ({ row }: Card) => names.get(row.QuId)!
  }

  /** Names cards by the places and names of their archers. */
  async function nameCards(db: Database, tournamentId: number, cards: readonly Card[]) {
    if (!cards.length) return []
    const nameOf = await readNames(db, tournamentId)
    return cards.map((card) => `${placeLabel(card.row)} ${nameOf(card)}`)
  }

  /** The ends that wait for somebody, with the reason and whose they may be. */
  async function readRefused(db: Database, tournamentId: number, staged: readonly IskDataRow[]) {
    // This office is thrown away. Trying the ends changes only its copies, so asking for the
    // status writes no scores.
    const waiting = staged.length ? waitingAmong(receiveEnds(staged, (await readOffice(db, tournamentId))())) : []
    if (!waiting.length) return []
    const nameOf = await readNames(db, tournamentId)
    const devices = await db.query<Pick<IskDevicesRow, 'IskDvDevice' | 'IskDvCode'>>(
      'SELECT IskDvDevice, IskDvCode FROM IskDevices',
    )
    const codes = new Map(devices.map(({ IskDvDevice, IskDvCode }) => [IskDvDevice, IskDvCode]))
    return waiting.map(({ id, ends, choices }) => {
      // The first end speaks for its whole group in place, distance, device and reason.
      const { place, distance, row, reason } = ends[0]!
      // The `id` of a group is what `discardPending` expects in `refused`; the ids of its archers
      // below are what `importNow` expects in `choices`.
      return {
        id,
        session: place.session,
        distance,
        reason: reason!,
        place: writePlace(place.target, place.letter) || row.IskDtTargetNo,
        device: codes.get(row.IskDtDevice) || row.IskDtDevice,
        ends: ends.map(({ end }) => end),
        arrows: ends.map(({ arrows }) => arrows),
        archers: choices.map(({ id, card, stands }) => ({
          id,
          place: placeLabel(card.row),
          name: nameOf(card),
          stands,
        })),
      }
    })
  }

  async function importStatus({ tournamentId }: Competition) {
    const staged = await readStaged(db, tournamentId)
    // `pending` holds the names of the rows counted here. Handed back to `discardPending`, they
    // limit it to these rows, so that scores which have come in since are kept.
    return {
      pendingRows: staged.length,
      pendingArrows: sum(staged.map(({ IskDtArrowstring }) => countShot(IskDtArrowstring))),
      pending: staged.map(stagedName),
      refused: await readRefused(db, tournamentId, staged),
      calcModes: calcModesIn(await deviceParams(db, tournamentId).read()),
    }
  }

  type Office = ReturnType<Awaited<ReturnType<typeof readOffice>>>

  /** Writes scores that devices have sent, and ranks where the settings say so: all of it or nothing. */
  const takeScores = <Result>(
    tournamentId: number,
    take: (db: Database, office: Office, context: { params: ParameterValues; look: () => Office }) => Promise<Result>,
  ) =>
    db.exclusive(async (db) => {
      // Checked inside the exclusive section and before `take`, so a locked qualification stops
      // the import before anything is written.
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      const params = await deviceParams(db, tournamentId).read()
      const look = await readOffice(db, tournamentId)
      const office = look()
      const result = await take(db, office, { params, look })
      // The statements must be built after `take`, since they come from what it has changed in the
      // office.
      await db.transaction([...office.cards.statements(), ...office.kept.statements()])
      const modes = calcModesIn(params)
      // Looks only at distances written in this run. If none was written, `some` is false and
      // nothing is ranked.
      const ranked = office.cards.areFull().some((isFull) => anyRecalcWanted(modes, isFull))
      // The callback is empty because the scores are already written; only the ranking is wanted.
      const { takenBack } = ranked ? await rankAfter(db, tournamentId, async () => {}) : { takenBack: [] }
      return { ...result, ranked, takenBack }
    }, rankingLock(tournamentId))

  /** What waits for a decision, and how those ends are deleted that need none any more once some have got one. */
  async function readWaiting(db: Database, tournamentId: number, office: Office) {
    // Trying the ends changes the office it is given, so callers pass a fresh one from `look()`
    // that they don't save.
    const received = receiveEnds(await readStaged(db, tournamentId), office)
    const rows = groupBy(received, ({ row }) => row)
    return {
      waiting: waitingAmong(received),
      // A staged row can hold several ends and is deleted only when none of them is needed any
      // more: each is either decided now, or has no reason and brings nothing new. If one of two
      // waiting ends is decided, the row stays for the other. Ends are compared as objects, so
      // `decided` must come from the `waiting` of this same call.
      settle(decided: readonly Waiting[]) {
        const ends = new Set(decided.flatMap(({ ends }) => ends))
        const isSettled = (end: SentEnd) => ends.has(end) || (!end.reason && !end.isNew)
        const settled = [...new Set([...ends].map(({ row }) => row))].filter((row) => rows.get(row)!.every(isSettled))
        return deleteStaged(db, tournamentId, settled.map(stagedName))
      },
    }
  }

  /** Finds what somebody has decided about. Whoever has seen another version decides again. */
  const findSeen = <Item extends { id: string }>(items: readonly Item[], ids: readonly string[]) =>
    ids.map((id) => {
      // One id that is no longer offered stops the whole request with a 409. Callers look up the
      // ids before they change anything.
      const item = items.find((item) => item.id === id)
      if (!item) throw codedError('CHANGED_MEANWHILE', 'errors.CHANGED_MEANWHILE', { status: 409 })
      return item
    })

  /** Writes the ends that have waited on the cards of the archers to whom somebody gives them. */
  const importChosen = (tournamentId: number, ids: readonly string[]) =>
    takeScores(tournamentId, async (db, office, { look }) => {
      // The waiting ends are found in a separate office. Otherwise ends that can be written
      // without a decision would land on the cards to be saved, although nobody chose them here.
      const { waiting, settle } = await readWaiting(db, tournamentId, look())
      // The id of a choice stands for both the ends and the archer who gets them, so each choice
      // keeps its group at hand in `one`.
      const offered = waiting.flatMap((one) => one.choices.map((choice) => ({ ...choice, one })))
      const chosen = findSeen(offered, ids)
      for (const { one, card } of chosen) takeWaiting(one, card.row.QuId, office)
      await db.transaction(settle(chosen.map(({ one }) => one)))
      // Counts ends, while `importAll` counts staged rows.
      const imported = sum(chosen.map(({ one }) => one.ends.length))
      return { imported, left: 0, dropped: 0, skipped: 0, validated: [] }
    })

  const importAll = (tournamentId: number) =>
    takeScores(tournamentId, async (db, office) => {
      // Here the ends are tried on the office that `takeScores` saves, so whatever is accepted
      // ends up on the cards.
      const staged = await readStaged(db, tournamentId)
      const refused = groupBy(
        receiveEnds(staged, office).filter(({ reason }) => reason),
        ({ row }) => row,
      )
      // A row stays staged if any of its ends is refused for a reason other than a validated card.
      const isLeft = (row: IskDataRow) => refused.get(row)?.some(({ reason }) => reason !== 'validated') ?? false
      const done = staged.filter((row) => !isLeft(row))
      // These rows are deleted, too, but not counted as imported. Of 10 staged rows with 2 left
      // and 1 dropped, 8 are done: 7 imported and 3 skipped.
      const dropped = done.filter((row) => refused.has(row))
      await db.transaction(deleteStaged(db, tournamentId, done.map(stagedName)))
      const left = staged.length - done.length
      // The set names an archer once, however many rows were dropped for the card.
      const validated = new Set(dropped.flatMap((row) => refused.get(row)![0]!.cards))
      return {
        imported: done.length - dropped.length,
        left,
        dropped: dropped.length,
        skipped: left + dropped.length,
        validated: await nameCards(db, tournamentId, [...validated]),
      }
    })

  /** Drops ends that have waited: no code of their device brings them again. */
  const dropRefused = (tournamentId: number, ids: readonly string[]) =>
    db.exclusive(async (db) => {
      // `look` is called twice: one office serves to find what waits, the other takes the drops.
      // Only the kept ends of the second are saved, so no card changes. The lock is the one that
      // `takeScores` holds, which keeps the two apart.
      const look = await readOffice(db, tournamentId)
      const { waiting, settle } = await readWaiting(db, tournamentId, look())
      const { kept } = look()
      const dropped = findSeen(waiting, ids)
      for (const one of dropped) dropWaiting(one, kept)
      await db.transaction([...settle(dropped), ...kept.statements()])
    }, rankingLock(tournamentId))

  return {
    importStatus,

    /**
     * Writes the ends that devices have sent onto the archers' cards. Those of a validated card are dropped; all others
     * that cannot be written wait, and `importStatus` says why. With `choices`, only what somebody has decided is written.
     */
    importNow: ({ tournamentId, choices }: Competition & { choices?: readonly string[] }) =>
      choices ? importChosen(tournamentId, choices) : importAll(tournamentId),

    /** Deletes ends that nobody has imported: those that were counted, those about which somebody has decided, or all. */
    async discardPending({
      tournamentId,
      pending,
      refused,
    }: Competition & { pending?: readonly string[]; refused?: readonly string[] }) {
      // Used only if neither list is given. With both, `refused` wins and `pending` is ignored.
      const all = { sql: `DELETE FROM IskData WHERE IskDtTournament = ? AND IskDtType = 'Q'`, params: [tournamentId] }
      if (refused) await dropRefused(tournamentId, refused)
      else await db.transaction(pending ? deleteStaged(db, tournamentId, pending) : [all]).catch(noneWhereMissing)
      return importStatus({ tournamentId })
    },

    async recalcNow({ tournamentId }: Competition) {
      // Ranks on request, whatever the saved modes say.
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      const { takenBack } = await rankAfter(db, tournamentId, async () => {})
      return { recalculated: true, takenBack }
    },

    saveCalcModes: ({ tournamentId, ...modes }: Competition & Fields) =>
      changeDeviceParams(db, tournamentId, async (params, db) => {
        await assertUnlocked(db, tournamentId, LOCK_BITS.tournamentData)
        // Saved modes come first and the given ones over them, so a mode that is left out keeps
        // its value.
        const calcModes = normalizeCalcModes({ ...calcModesIn(params), ...modes })
        const values = Object.entries(CALC_PARAMS).map(([key, name]) => [
          name,
          calcModes[key as keyof typeof calcModes],
        ])
        return { values: Object.fromEntries(values), answer: calcModes }
      }),

    /** Takes the card that a device without a network shows as a code. */
    async importOffline({ tournamentId, text = '', lastDevice }: Competition & { text?: string; lastDevice?: string }) {
      const payload = parseOfflinePayload(text, lastDevice)
      // Gives each answer the same fields, even if nothing was written.
      const nothing = { applied: 0, refused: [] as Refusal[], filled: [] as string[] }
      if (payload.kind !== 'sendall') return { ...payload, ...nothing }
      const { code } = await readTournament(db, tournamentId)
      const { toCode, device, rows } = payload
      // Codes are compared only if both are known; a payload without a competition code is
      // accepted.
      if (toCode && code && toCode !== code) {
        return { kind: 'otherTournament' as const, toCode, device, ...nothing }
      }
      const answer = await takeScores(tournamentId, async (db, office, { params }) => {
        const locked = lockedIn(params)
        const isLocked = (session: number, distance: number) => locked.includes(lockKey(session, distance))
        // `sent` has the same order as `rows`, and `endsOf` finds the ends of a distance by its
        // index and the row object itself. Filtering or copying `sent` would break that link.
        const sent = rows.map((distance) => wholeDistance(tournamentId, device, distance))
        // The spread passes on the same cards and kept ends, so accepted ends still reach the
        // office that gets saved.
        const received = receiveEnds(sent, { ...office, isLocked })
        const byRow = groupBy(received, ({ row }) => row)
        const endsOf = (index: number) => byRow.get(sent[index]!) ?? []

        // The others come when their code is read again, once the obstacle is gone.
        const waiting = sent.filter((_, index) => endsOf(index).some(({ reason }) => isDecidable(reason)))
        // Staging puts these rows among those that `importStatus` offers for a decision.
        await db.transaction(waiting.map((row) => stageRow(db, row)))
        const filled = new Set(received.flatMap(({ isNew, cards }) => (isNew ? cards : [])))
        // A distance counts as applied if it yields no ends at all or at least one that is
        // accepted. It can be refused as well: of three ends, two turned down for one reason give
        // a single refusal, and the third makes the distance count as applied.
        return {
          applied: rows.filter((_, index) => !endsOf(index).length || endsOf(index).some(({ reason }) => !reason))
            .length,
          refused: rows.flatMap(({ refKey, distance }, index): Refusal[] =>
            [...new Set(endsOf(index).flatMap(({ reason }) => reason ?? []))].map((reason) => ({
              refKey,
              distance,
              reason,
            })),
          ),
          filled: await nameCards(db, tournamentId, [...filled]),
        }
      })
      return { kind: 'sendall' as const, device, ...answer }
    },
  }
}

/**
 * One reason why ends of a distance were not taken; a distance with two different reasons gets two
 * of these.
 */
interface Refusal {
  refKey: string
  distance: number
  reason: Reason
}
