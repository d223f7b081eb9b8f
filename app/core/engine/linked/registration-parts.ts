import { recordOf } from '../../records'
import { NO_LICENCE } from '../names'
import type { RegistrationChange } from '../registrations/registration'
import { type Call, callOf, isCallOf, type JournalEntry } from './journal'

// Somebody may have been registered on both sides, and on the web, another one may have got his place. The registration
// goes there without place and club, so that his scores find him in any case. What the web has otherwise is then asked by
// itself.

const isRegistration = (call: Call) => isCallOf(call, 'registration', 'upsertRegistration')

/** Whether a change registers somebody of whom only his name can tell whether the web has him already. */
export function isUnlicensed(call: Call): boolean {
  const { archerCode, qualificationId } = recordOf(call.args[0])
  return isRegistration(call) && !qualificationId && String(archerCode).startsWith(NO_LICENCE)
}

/** A change as it goes to the web: itself, and what follows once that is there. */
export function partsOf(entry: JournalEntry): Call[] {
  if (!isRegistration(entry)) return [entry]
  const { targetNo, targetLetter, was, ...registration } = entry.args[0] as RegistrationChange
  const { tournamentId, session, clubCode: club, clubName, qualificationId } = registration
  const isNew = !qualificationId
  const id = qualificationId ?? entry.created['/qualificationId']
  if (!id) return [entry]
  const { targetNo: QuTarget = 0, targetLetter: QuLetter = '', ...seen } = was ?? {}
  const place = {
    QuSession: session,
    QuTarget: targetNo,
    QuLetter: targetLetter,
    // Nobody is asked about a place that nobody has seen.
    ...((isNew || was?.targetNo !== undefined) && { was: { QuSession: session, QuTarget, QuLetter } }),
  }
  const details = { club, clubName, was: { club: '' } }
  return [
    { ...entry, args: [{ ...registration, ...(was && { was: seen }) }] },
    ...(club && isNew ? [callOf('participants', 'saveDetails', tournamentId, id, details)] : []),
    ...(targetNo === undefined ? [] : [callOf('registration', 'updateTargetAssignment', tournamentId, id, place)]),
  ]
}
