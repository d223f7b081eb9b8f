import { groupBy, sum } from '../../collections'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { IskDataRow, IskDevicesRow, QualificationsRow } from '../../db/schema'
import { alignRows, type RowValues } from '../../db/statements'
import type { Fields } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { writePlace } from '../names'
import { DISTANCES, type Distance } from '../ranking/distances'
import { rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { type Card, readCards } from '../results/card.store'
import { changeDistance, holdsTyped } from '../results/score-card'
import type { ParameterValues } from '../settings/parameters'
import { parseOfflinePayload } from './device-codes'
import { type Competition, changeDeviceParams, deviceParams, lockedIn, lockKey } from './device-params'
import { normalizeTarget } from './device-target'
import { anyRecalcWanted, CALC_PARAMS, normalizeCalcModes } from './recalculation'
import { countShot, isFullDistance, mergeDistanceArrows, mergeStaged } from './staged-arrows'

const STAGED_KEY = [
  'IskDtTournament',
  'IskDtMatchNo',
  'IskDtEvent',
  'IskDtTeamInd',
  'IskDtType',
  'IskDtTargetNo',
  'IskDtDistance',
  'IskDtEndNo',
  'IskDtSession',
] as const

const DELETED_TOGETHER = 5000

/** Deletes ends as they were read: one that its device has corrected since then stays, be it by the case of a letter. */
function deleteStaged(db: Database, tournamentId: number, rows: readonly IskDataRow[]) {
  const columns = [...STAGED_KEY, 'IskDtArrowstring'] as const
  const text = `${db.dialect === 'mysql' ? 'BINARY ' : ''}CONCAT_WS('/', ${columns.join(', ')})`
  const texts = rows.map((row) => columns.map((column) => row[column]).join('/'))
  return Array.from({ length: Math.ceil(texts.length / DELETED_TOGETHER) }, (_, index) => {
    const part = texts.slice(index * DELETED_TOGETHER, (index + 1) * DELETED_TOGETHER)
    return {
      sql: `DELETE FROM IskData WHERE IskDtTournament = ? AND ${text} IN (${part.map(() => '?').join(', ')})`,
      params: [tournamentId, ...part],
    }
  })
}

const isConfirmed = ({ QuConfirm }: QualificationsRow, distance: Distance) => (QuConfirm & (2 ** distance)) !== 0

const placeOf = (session: number, target: number, letter = '') => `${session}/${target}/${letter}`

/** Why what a device sends does not reach a card. */
type Reason = 'unknownTarget' | 'severalArchers' | 'noDistance' | 'validated' | 'typed' | 'locked'

/** The archers of a competition by their places, with what is being written of their cards. */
function openCards(cards: readonly Card[], distances: number) {
  const stored = cards.map(({ row }) => row)
  const current = new Map(cards.map((card) => [card.row.QuId, { ...card, row: { ...card.row } }]))
  const letterOf = ({ QuLetter }: QualificationsRow) => QuLetter.trim().toUpperCase()
  const byPlace = groupBy([...current.values()], ({ row }) => placeOf(row.QuSession, row.QuTarget, letterOf(row)))
  const byTarget = groupBy([...current.values()], ({ row }) => placeOf(row.QuSession, row.QuTarget))

  return {
    /** The card that the arrows of a distance belong on, or why they cannot be written there. */
    find(
      { session, target, letter }: { session: number; target: number | null; letter: string | null },
      distance: number,
    ): { card: Card; distance: Distance } | { reason: Reason } {
      if (session < 1 || !target) return { reason: 'unknownTarget' }
      // Without a letter, they are those of the only archer there.
      const [card, another] =
        (letter ? byPlace.get(placeOf(session, target, letter)) : byTarget.get(placeOf(session, target))) ?? []
      if (!card) return { reason: 'unknownTarget' }
      if (another) return { reason: 'severalArchers' }
      const known = DISTANCES.find((known) => known === distance)
      if (!known || known > distances) return { reason: 'noDistance' }
      if (isConfirmed(card.row, known)) return { reason: 'validated' }
      return holdsTyped(card.row, known) ? { reason: 'typed' } : { card, distance: known }
    },

    /** Writes arrows as if somebody had typed them. A device that sends a signed card signs it. */
    write({ row, letters }: Card, distance: Distance, arrows: string, isSigned: boolean) {
      const QuSigned = isSigned ? row.QuSigned | (2 ** distance) : row.QuSigned
      Object.assign(row, changeDistance(row, distance, arrows, letters), { QuSigned })
    },

    statements: () =>
      alignRows(
        'Qualifications',
        ['QuId'],
        stored as unknown as RowValues[],
        [...current.values()].map(({ row }) => row as unknown as RowValues),
        { QuTimestamp: cards[0]?.now ?? '' },
      ),
  }
}
type Cards = ReturnType<typeof openCards>

const readStaged = (db: Database, tournamentId: number) =>
  db
    .query<IskDataRow>(`SELECT * FROM IskData WHERE IskDtTournament = ? AND IskDtType = 'Q' ORDER BY IskDtEndNo`, [
      tournamentId,
    ])
    .catch(noneWhereMissing)

/** The ends that devices have sent, by card and distance, each with where they belong. */
const sortStaged = (staged: readonly IskDataRow[], cards: Cards) =>
  [
    ...groupBy(
      staged,
      ({ IskDtSession, IskDtTargetNo, IskDtDistance }) => `${IskDtSession}/${IskDtTargetNo}/${IskDtDistance}`,
    ).values(),
  ].map((ends) => {
    const { IskDtSession: session, IskDtTargetNo, IskDtDistance } = ends[0]!
    const place = normalizeTarget(IskDtTargetNo, null, session)
    return { ends, place, found: cards.find({ session, ...place }, IskDtDistance) }
  })

const calcModesIn = ({ value }: ParameterValues) =>
  normalizeCalcModes(Object.fromEntries(Object.entries(CALC_PARAMS).map(([key, name]) => [key, value(name)])))

/** The scores that Ianseo's devices send, on their way onto the archers' cards. */
export function createDeviceScoresStore(db: Database) {
  async function readTournament(db: Database, tournamentId: number) {
    const [tournament] = await db.query<{ ToCode: string; ToNumDist: number }>(
      'SELECT ToCode, ToNumDist FROM Tournament WHERE ToId = ?',
      [tournamentId],
    )
    const { ToCode = '', ToNumDist = 0 } = tournament ?? {}
    return { code: ToCode, distances: ToNumDist || DISTANCES.length }
  }

  async function openCardsOf(db: Database, tournamentId: number) {
    const { distances } = await readTournament(db, tournamentId)
    return openCards(await readCards(db, tournamentId), distances)
  }

  /** The ends that no import can write as things stand, with the reason. */
  async function readRefused(db: Database, tournamentId: number, staged: readonly IskDataRow[]) {
    if (!staged.length) return []
    const devices = await db.query<Pick<IskDevicesRow, 'IskDvDevice' | 'IskDvCode'>>(
      'SELECT IskDvDevice, IskDvCode FROM IskDevices',
    )
    const codes = new Map(devices.map(({ IskDvDevice, IskDvCode }) => [IskDvDevice, IskDvCode]))
    return sortStaged(staged, await openCardsOf(db, tournamentId)).flatMap(({ ends, place, found }) => {
      if (!('reason' in found)) return []
      const { IskDtSession: session, IskDtDistance: distance, IskDtDevice } = ends[0]!
      const numbers = ends.map(({ IskDtEndNo }) => IskDtEndNo)
      const device = codes.get(IskDtDevice) || IskDtDevice
      return {
        ...{ session, distance, device, ends: numbers, reason: found.reason },
        place: writePlace(place.target, place.letter) || place.text,
      }
    })
  }

  async function importStatus({ tournamentId }: Competition) {
    const staged = await readStaged(db, tournamentId)
    return {
      pendingRows: staged.length,
      pendingArrows: sum(staged.map(({ IskDtArrowstring }) => countShot(IskDtArrowstring))),
      refused: await readRefused(db, tournamentId, staged),
      calcModes: calcModesIn(await deviceParams(db, tournamentId).read()),
    }
  }

  /** Writes scores that devices have sent, and ranks where the settings say so: all of it or nothing. */
  const takeScores = <Result>(
    tournamentId: number,
    take: (
      db: Database,
      context: { cards: Cards; params: ParameterValues; noteDistance: (isFull: boolean) => void },
    ) => Promise<Result>,
  ) =>
    db.exclusive(async (db) => {
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      const params = await deviceParams(db, tournamentId).read()
      const modes = calcModesIn(params)
      const cards = await openCardsOf(db, tournamentId)
      let ranked = false
      const noteDistance = (isFull: boolean) => {
        ranked ||= anyRecalcWanted(modes, isFull)
      }
      const result = await take(db, { cards, params, noteDistance })
      await db.transaction(cards.statements())
      if (ranked) await recomputeQualificationRanking(db, tournamentId)
      return { ...result, ranked }
    }, rankingLock(tournamentId))

  return {
    importStatus,

    /**
     * Writes the ends that devices have sent onto the archers' cards. Those of a validated card are dropped; all others
     * that cannot be written wait, and `importStatus` says why.
     */
    importNow({ tournamentId }: Competition) {
      return takeScores(tournamentId, async (db, { cards, noteDistance }) => {
        const taken = { imported: 0, left: 0, dropped: 0 }
        const done: IskDataRow[] = []
        for (const { ends, found } of sortStaged(await readStaged(db, tournamentId), cards)) {
          if ('reason' in found) {
            const isDropped = found.reason === 'validated'
            if (isDropped) done.push(...ends)
            taken[isDropped ? 'dropped' : 'left'] += ends.length
            continue
          }
          const { card, distance } = found
          const shape = card.layoutOf(distance)
          const isSigned = ends.some(({ IskDtIsSigned }) => IskDtIsSigned === 1)
          const arrows = ends.reduce(
            (stored, staged) => mergeStaged(stored, staged, shape),
            card.row[`QuD${distance}Arrowstring`],
          )
          cards.write(card, distance, arrows, isSigned)
          noteDistance(isFullDistance(arrows, shape))
          done.push(...ends)
          taken.imported += ends.length
        }
        await db.transaction(deleteStaged(db, tournamentId, done))
        return { ...taken, skipped: taken.left + taken.dropped }
      })
    },

    async discardPending({ tournamentId }: Competition) {
      await db
        .execute(`DELETE FROM IskData WHERE IskDtTournament = ? AND IskDtType = 'Q'`, [tournamentId])
        .catch(noneWhereMissing)
      return importStatus({ tournamentId })
    },

    async recalcNow({ tournamentId }: Competition) {
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      await recomputeQualificationRanking(db, tournamentId)
      return { recalculated: true }
    },

    saveCalcModes: ({ tournamentId, ...modes }: Competition & Fields) =>
      changeDeviceParams(db, tournamentId, async (params, db) => {
        await assertUnlocked(db, tournamentId, LOCK_BITS.tournamentData)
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
      const nothing = { applied: 0, refused: [] as Refusal[] }
      if (payload.kind !== 'sendall') return { ...payload, ...nothing }
      const { code } = await readTournament(db, tournamentId)
      const { toCode, device, rows } = payload
      if (toCode && code && toCode !== code) {
        return { kind: 'otherTournament' as const, toCode, device, ...nothing }
      }
      const answer = await takeScores(tournamentId, async (_, { cards, params, noteDistance }) => {
        const locked = lockedIn(params)
        const refused: Refusal[] = []
        for (const { refKey, distance, arrowString, signed, ...place } of rows) {
          const found = cards.find(place, distance)
          if ('reason' in found) refused.push({ refKey, distance, reason: found.reason })
          else if (locked.includes(lockKey(place.session, distance)))
            refused.push({ refKey, distance, reason: 'locked' })
          else {
            const merged = mergeDistanceArrows(found.card.row[`QuD${found.distance}Arrowstring`], arrowString)
            cards.write(found.card, found.distance, merged, signed)
            noteDistance(isFullDistance(merged, found.card.layoutOf(found.distance)))
          }
        }
        return { applied: rows.length - refused.length, refused }
      })
      return { kind: 'sendall' as const, device, ...answer }
    },
  }
}

interface Refusal {
  refKey: string
  distance: number
  reason: Reason
}
