import { codedError, isCoded } from '../../errors'
import type { entryDetails } from './entry-details'
import { STATUSES } from './licence-statuses'

/** What is kept of a registration besides its category and place. */
export type ParticipantDetails = ReturnType<typeof entryDetails.valuesOf> & {
  /** A day, or nothing. */
  birthDate: string
  /** The code of his club. */
  club: string
  /** Codes of further clubs. */
  club2: string
  club3: string
  email: string
  localBib: string
}

/** New details. A club that the competition lacks needs a name, with which it is added. */
export type DetailsChange = Partial<ParticipantDetails> & { clubName?: string }

/** A club of a competition. */
export interface ParticipantClub {
  id: number
  code: string
  name: string
  nameComplete: string
  /** Codes of the clubs that it belongs to. */
  parent1: string
  parent2: string
  /** How many registrations it has. */
  archers: number
}

const MESSAGES = {
  NOTHING_TO_DO: 'Nothing to change.',
  BAD_STATUS: 'Unknown status.',
  BAD_SESSION: 'Choose the session to move to.',
  TARGET_BELOW_ONE: 'Some targets would go below target 1.',
  TARGET_OUTSIDE: 'Some places do not exist in their session',
  TARGET_TAKEN: 'Some places are already taken by other archers',
  ALREADY_REGISTERED: 'Some archers are in that session already',
  NO_SCORES: 'Nobody in the selection has a qualification score.',
  UNKNOWN_OPERATION: 'Unknown operation.',
  CLUB_UNKNOWN: 'No club with this code in the tournament.',
  BAD_DAY: 'This day does not exist.',
  CLUB_SELF: 'A club cannot be its own parent.',
}
export type ParticipantRefusal = keyof typeof MESSAGES

/** A refusal, with the places or people that it is about. */
export const refusal = (code: ParticipantRefusal, details: readonly string[] = []) =>
  codedError(code, [MESSAGES[code], details.join(', ')].filter(Boolean).join(': '), { status: 409, details })

export const isRefusal = (error: unknown): error is Error & { code: ParticipantRefusal; details: readonly string[] } =>
  isCoded(error) && Object.hasOwn(MESSAGES, error.code)

export function requireStatus(status: number) {
  if (!STATUSES.some((known) => known === status)) throw refusal('BAD_STATUS')
  return status
}
