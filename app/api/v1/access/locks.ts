import { LOCK_BITS } from '../../../core/engine/locks/locks'
import { assertUnlocked } from '../../../core/engine/locks/locks.store'
import { type Fields, recordOf } from '../../../core/records'
import type { ApiRequest } from '../lib/request'
import { competitionsOf } from './competitions'

const { participant, qualification, individualFinals, teamFinals, finalReport } = LOCK_BITS
const { tournamentData, accreditation, roundRobin } = LOCK_BITS

const ofMatch = ({ teamEvent }: Fields) => (Number(teamEvent) === 1 ? teamFinals : individualFinals)

/**
 * The bits that each write needs open: its methods and its path, in which `#` stands for an id and `*` for any other
 * part. The first row that matches decides; writes without a row are never locked.
 */
const REQUEST_LOCKS: readonly (readonly [methods: string, path: string, bits: number | typeof ofMatch])[] = [
  ['POST', '/entries', participant],
  ['PATCH', '/entries/#', participant],
  ['POST', '/qualifications', participant],
  ['POST PATCH DELETE', '/qualifications/#/(assign-lane|lane)', participant],
  ['POST', '/registrations/(upsert|participation/recalculate|import/commit)', participant],
  ['DELETE', '/registrations/session/#', participant],
  ['POST PATCH DELETE', '/tournaments/#/registrations(/#)?', participant],
  ['PUT POST', '/tournaments/#/participants(/#|/status|/finals|/bulk|/clubs/#)', participant],
  ['POST', '/tournaments/#/teams(/delete)?', participant],
  ['PUT', '/tournaments/#/teams/mode', tournamentData],
  ['PUT', '/tournaments/#/field-plan/(blocked|assign)', participant],
  ['POST', '/organizer/countries/upsert', participant],
  ['POST', '/tournaments/#/seed', participant],

  ['POST', '/results/#(/arrow-string|/tie-breaks)?', qualification],
  ['POST', '/zedazire/qualification-score', qualification],
  ['PUT', '/tournaments/#/beursault/#', qualification],
  ['POST', '/devices/(import-now|recalc-now|offline-import)', qualification],
  ['POST PUT DELETE', '/tournaments/#/run-archery(/.*)?', qualification],

  ['POST', '/tournaments/#/brackets/*/(shootoff|reset|matches/#|swap/#)', individualFinals],
  ['POST', '/tournaments/#/team-brackets/*/(shootoff|reset|matches/#|swap/#|lineup/#)', teamFinals],
  ['POST', '/zedazire/match-(score|confirm|advance)', ofMatch],
  ['POST', '/tournaments/#/finals/*/(generate|shootoff)', individualFinals | teamFinals],
  ['POST PUT DELETE', '/tournaments/#/round-robin(/.*)?', roundRobin],

  ['PUT PATCH DELETE', '/tournaments/#', tournamentData],
  ['POST PUT PATCH DELETE', '/tournaments/#/judges(/#)?', tournamentData],
  ['POST', '/tournaments/#/rules(/reset)?', tournamentData],
  ['PUT PATCH', '/tournaments/#/program', tournamentData],
  ['POST DELETE', '/tournaments/#/logo/[LRB]', tournamentData],
  ['PUT', '/sessions/tournament/#', tournamentData],
  ['PATCH', '/sessions/(tournament/#/)?order/#/(layout|fop)', tournamentData],
  ['PUT', '/tournaments/#/(brackets|team-brackets)/*/(phase|settings|schedule)', tournamentData],
  ['POST', '/tournaments/#/finals', tournamentData],
  ['PUT DELETE', '/tournaments/#/finals/*', tournamentData],
  ['PUT', '/devices/calc-modes', tournamentData],
  ['PUT', '/tournaments/#/ffta/d1/(team|teams|day|settings)', tournamentData],
  ['PUT POST', '/tournaments/#/awards/(settings|ceremonies|ceremonies/delete)', tournamentData],
  ['POST', '/tournaments/#/records/(activate|check)', tournamentData],

  ['PUT', '/tournaments/#/final-report', finalReport],
  ['POST PUT DELETE', '/tournaments/#/greffe(/.*)?', accreditation],
]

const ROWS = REQUEST_LOCKS.map(([methods, path, bits]) => ({
  methods: methods.split(' '),
  pattern: new RegExp(`^${path.replaceAll('/*', '/[^/]+').replaceAll('#', '\\d+')}$`),
  bits,
}))

/** The bits that a request needs open; 0 where no lock can refuse it. */
export function lockForRequest(method: string, path: string, body: Fields = {}): number {
  const row = ROWS.find(({ methods, pattern }) => methods.includes(method) && pattern.test(path))
  if (!row) return 0
  return typeof row.bits === 'number' ? row.bits : row.bits({ ...body, ...recordOf(body.json) })
}

/** Refuses a write on a part of a competition that is locked. */
export async function guardLocks(request: ApiRequest) {
  const bits = lockForRequest(request.method, request.path, request.body)
  if (!bits) return
  for (const tournamentId of await competitionsOf(request)) await assertUnlocked(request.db, tournamentId, bits)
}
