/*
 * Declares the two POST operations through which a page previews and then imports accepted online
 * registrations. Both take the same rows and cancelled entries and ask for the same right, so a
 * preview can be sent again unchanged as an import. The import also takes the participant lock,
 * the conflicts agreed to and the brackets known to be taken back.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { operationsOf, post } from '../operations/declare'
import { items, TEXT, texts } from '../operations/fields'
import { TAKEN_BACK } from '../operations/known-brackets'
import type { CancelledEntry, OnlineRegistration } from './online-registrations'
import type { OnlineRegistrationsStore } from './online-registrations.store'

const right = 'marwen.registrations'
const refusal = 'Invalid tournamentId'

const registrations = items<OnlineRegistration>({
  type: 'object',
  required: ['licenseNumber', 'sessionOrder', 'divisionCode', 'classCode'],
  properties: {
    licenseNumber: TEXT,
    sessionOrder: { type: 'integer' },
    divisionCode: TEXT,
    classCode: TEXT,
    familyName: { ...TEXT, description: 'Names, sex and club count for archers alone who have no licence in the base' },
    givenName: TEXT,
    sex: { ...TEXT, enum: ['F', 'M', ''] },
    clubName: TEXT,
    targetLabel: { ...TEXT, description: 'A place such as 12A, for who is new' },
    optedOutOfPublication: { type: 'boolean' },
  },
})

/**
 * The takeover compares names and folds the club name as text, so a row that omits them gets empty
 * strings. An archer whom neither the base nor the desk knows is then refused for lack of a name.
 */
const UNKNOWN = { licenseNumber: '', divisionCode: '', classCode: '', familyName: '', givenName: '', clubName: '' }
const rows: typeof registrations = {
  ...registrations,
  // The row is spread last, so what it gives wins over the blanks.
  read: (given) => registrations.read(given).map((row) => ({ ...UNKNOWN, ...row })),
}

/**
 * May be absent, which counts as an empty list. An entry without a session, or with one that does
 * not match, falls back to the archer's first registration that no row accounts for.
 */
const cancelled = {
  ...items<CancelledEntry>(
    {
      type: 'object',
      required: ['licenseNumber'],
      properties: { licenseNumber: TEXT, sessionOrder: { type: 'integer' } },
    },
    { description: 'Entries that do not hold any more: the answer names those who are still registered' },
  ),
  required: false,
}

/** What the online registration service has accepted, as the page brings it from there. */
export const onlineRegistrationOperations = operationsOf<OnlineRegistrationsStore>()({
  previewOnline: post('/registrations/online/#tournamentId/preview', {
    summary: 'Compare accepted online registrations with those of a competition',
    refusal,
    right,
    megabytes: 10,
    takes: { rows, cancelled },
    linked: 'here',
  }),

  importOnline: post('/registrations/online/#tournamentId', {
    summary: 'Register those whom the online registration service has accepted',
    description: 'Places stay as they are. Who cannot be registered is listed, and the others are registered.',
    refusal,
    right,
    locks: LOCK_BITS.participant,
    keys: [],
    megabytes: 10,
    takes: {
      rows,
      cancelled,
      agreed: texts({ description: 'The ids of the conflicts in which the service is right; others stay as they are' }),
      takenBack: TAKEN_BACK,
    },
  }),
})
