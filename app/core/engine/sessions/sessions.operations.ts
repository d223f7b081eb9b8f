import { LOCK_BITS } from '../locks/locks'
import { get, operationsOf, patch, put } from '../operations/declare'
import { items, positive, text } from '../operations/fields'
import type { SessionScheduleItem } from './session-schedule'
import type { SessionsStore } from './sessions.store'

const right = 'marwen.tournaments'
const locks = LOCK_BITS.tournamentData

/** The sessions in which a competition's qualification is shot. */
export const sessionOperations = operationsOf<SessionsStore>()({
  listSessions: get('/sessions/tournament/#tournamentId', {
    summary: 'List the shooting sessions of a competition',
    right,
    log: 'list',
  }),

  replaceTournamentSessions: put('/sessions/tournament/#tournamentId', {
    summary: 'Replace the shooting sessions of a competition',
    description:
      'They are numbered by date and start. Archers, places and scores follow their session to its new number. A session that is no longer listed goes with its archers’ places, unless somebody has shot in it.',
    right,
    locks,
    takes: { sessions: items<SessionScheduleItem>({ $ref: '#/components/schemas/ShootingSession' }, { minItems: 1 }) },
    log: 'replace',
  }),

  saveSessionLayout: patch('/sessions/tournament/#tournamentId/order/#sessionOrder/layout', {
    summary: 'Set the targets of a session, and make a place for each archer on them',
    right,
    locks,
    takes: {
      targetsCount: positive('Missing layout values'),
      archersPerTarget: positive('Missing layout values', { maximum: 26 }),
      firstTarget: positive(),
    },
  }),

  saveSessionFop: patch('/sessions/tournament/#tournamentId/order/#sessionOrder/fop', {
    summary: 'Keep the field-of-play plan of a session',
    right,
    locks,
    refusal: 'Invalid session identifiers',
    takes: { diTargets: text('Missing DiTargets'), mode: text() },
  }),
})
