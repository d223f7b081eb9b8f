/*
 * Ties methods of the sessions store to HTTP routes, with the right and the locks that each route
 * asks for and the shape of the body it takes. The keys are the names of store methods. The three
 * that write are refused by the same lock bits, while reading carries no locks. Two of the bodies
 * let a client send what it saw before its change, as `was`, and the store compares that with what
 * is stored by then.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, patch, put } from '../operations/declare'
import { items, positive, record, text, was } from '../operations/fields'
import { SHOT } from '../operations/known-scores'
import type { StoredSchedule } from './session-rows'
import type { SessionScheduleItem } from './session-schedule'
import type { FieldOfPlay, SessionLayout, SessionsStore } from './sessions.store'

const right = 'marwen.tournaments'
const locks = LOCK_BITS.tournamentData
/**
 * Describes rows only as objects, without their columns; it is the store that compares them with
 * the stored ones. `as const` keeps the words `array` and `object` as literal types.
 */
const ROWS = { type: 'array', items: { type: 'object' } } as const

/** The sessions in which a competition's qualification is shot. */
export const sessionOperations = operationsOf<SessionsStore>()({
  listSessions: get('/sessions/tournament/#tournamentId', {
    summary: 'List the shooting sessions of a competition',
    right,
    everyScreen: true,
    log: 'list',
  }),

  replaceTournamentSessions: put('/sessions/tournament/#tournamentId', {
    summary: 'Replace the shooting sessions of a competition',
    description:
      'They are numbered by date and start. Archers, places and scores follow their session to its new number. A stored session that says nothing but its `originalOrder` stays as it is. One that is no longer listed goes with its archers’ places, unless somebody has shot in it.',
    right,
    locks,
    keys: [],
    takes: {
      sessions: items<SessionScheduleItem>({ $ref: '#/components/schemas/ShootingSession' }, { minItems: 1 }),
      was: record<StoredSchedule>({
        description:
          'The stored rows that this list was made from, as a list of the sessions or the bundle has them: where others stand by now, 409 `SESSIONS_CHANGED`',
        properties: { sessions: ROWS, distance_info: ROWS },
      }),
      shot: SHOT,
    },
    log: 'replace',
  }),

  saveSessionLayout: patch('/sessions/tournament/#tournamentId/order/#sessionOrder/layout', {
    summary: 'Set the targets of a session, and make a place for each archer on them',
    right,
    locks,
    keys: [],
    kept: true,
    takes: {
      targetsCount: positive('Missing layout values'),
      archersPerTarget: positive('Missing layout values', { maximum: 26 }),
      firstTarget: positive(),
      was: was<SessionLayout>(),
    },
  }),

  saveSessionFop: patch('/sessions/tournament/#tournamentId/order/#sessionOrder/fop', {
    summary: 'Keep the field-of-play plan of a session',
    right,
    locks,
    refusal: 'Invalid session identifiers',
    keys: [],
    kept: true,
    takes: { diTargets: text('Missing DiTargets'), mode: text(), was: was<FieldOfPlay>() },
  }),
})
