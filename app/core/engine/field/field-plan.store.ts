import type { Database } from '../../db/database'
import { badRequest, isCoded } from '../../errors'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { type Change, requireSeen } from '../operations/seen'
import { rankingLock } from '../ranking/qualification-ranking.store'
import type { PlacementAnswer } from '../registrations/registration'
import { createSettingsStore } from '../settings/settings.store'
import type { FieldChange, SessionField } from './board'
import { readBoard, readFieldSettings } from './board.store'
import { changeField } from './field-changes.store'
import {
  type FaceSettings,
  FIELD_PLAN_MODULE,
  type PlaceReservation,
  parseFaceSettings,
  reservationAt,
  withBlocked,
  withFaceSettings,
} from './field-settings'
import { isSamePlace } from './moves'

interface Assignment {
  qualificationId?: number
  session?: number
  target?: number
  letter?: string
}

/** What a place was kept for; null where it was free. */
interface ReservationBefore {
  label?: string | null
}

/** Who stands where on the field of a competition, and what is kept free there. */
export function createFieldPlanStore(db: Database) {
  return {
    load: (tournamentId: number) => readFieldSettings(db, tournamentId),

    /** Reserves a place, or frees it. */
    async setBlocked(
      tournamentId: number,
      { session = 0, target = 0, letter = '', label, was }: Partial<PlaceReservation> & { was?: ReservationBefore },
    ) {
      const blocked = await db.exclusive(async (db) => {
        await assertUnlocked(db, tournamentId, LOCK_BITS.participant)
        const stored = await readFieldSettings(db, tournamentId)
        const before = reservationAt(stored.blocked, { session, target, letter })
        requireSeen<ReservationBefore>({ label: before }, { label: label ?? null, was })
        const next = withBlocked(stored.blocked, { session, target, letter, label })
        await createSettingsStore(db, FIELD_PLAN_MODULE, tournamentId).setSetting('blocked', JSON.stringify(next))
        return next
      }, rankingLock(tournamentId))
      return { blocked }
    },

    /** With `was`, only the numbers that are given change; without it, they take the place of all. */
    async setFaceSettings(tournamentId: number, { was, ...given }: Change<Partial<FaceSettings>>) {
      const faces = await db.exclusive(async (db) => {
        const stored = (await readFieldSettings(db, tournamentId)).faces
        requireSeen(stored, { ...given, was })
        const next = was ? withFaceSettings(stored, given) : parseFaceSettings(given)
        await createSettingsStore(db, FIELD_PLAN_MODULE, tournamentId).setSetting('faces', JSON.stringify(next))
        return next
      }, rankingLock(tournamentId))
      return { faces }
    },

    board: (tournamentId: number, { session }: { session?: number } = {}) => readBoard(db, tournamentId, session),

    /** Places one archer, or takes his place from him. Whoever stands there gives it up. */
    async assign(
      tournamentId: number,
      { qualificationId = 0, session = 0, target = 0, letter = '' }: Assignment,
    ): Promise<{ result: PlacementAnswer }> {
      await changeField(db, tournamentId, session, LOCK_BITS.participant, (archers) => {
        const archer = archers.find(({ QuId }) => QuId === qualificationId)
        if (!archer) throw badRequest('Invalid place')
        const place = { QuTarget: target, QuLetter: letter.toUpperCase() }
        const occupants = archers.filter((other) => target && other !== archer && isSamePlace(other, place))
        return {
          moves: [
            { ...place, QuId: archer.QuId, was: archer },
            ...occupants.map((occupant) => ({ QuId: occupant.QuId, QuTarget: 0, QuLetter: '', was: occupant })),
          ],
        }
      }).catch((error) => {
        // A session that is not there has no places either.
        throw isCoded(error, 'SESSIONS_CHANGED') ? badRequest('Invalid place') : error
      })
      return { result: [{ QuId: qualificationId, updated: true, error: null }] }
    },

    /** Moves archers on the field of a session, all or none. */
    placeArchers(tournamentId: number, { session, ...change }: FieldChange): Promise<SessionField> {
      const { participant, tournamentData } = LOCK_BITS
      const bits = change.targets === undefined ? participant : participant | tournamentData
      return changeField(db, tournamentId, session, bits, () => change)
    },
  }
}
export type FieldPlanStore = ReturnType<typeof createFieldPlanStore>
