/*
 * Declares the companion app's endpoints as one list that pairs an operation (path, right,
 * accepted fields) with the handler that answers it. No answer is computed here: the handlers come
 * from the modules for competitions, the desk, the live day, scoring and sheets. What is declared
 * decides who reaches a handler and with which fields, so a handler and its entry have to change
 * together. The desk's entries share one low right through `atDesk`, spread in before their own
 * summary, and leave the finer decision to their handlers. Marking a distance asks for an action
 * in `needs` on top of its right.
 */
import { ACL_READ_ONLY } from '../../../../core/engine/access/access-rules'
import { PAYMENT_METHODS } from '../../../../core/engine/greffe/records'
import { get, post } from '../../../../core/engine/operations/declare'
import { flag, needed, record, text, whole } from '../../../../core/engine/operations/fields'
import type { Fields } from '../../../../core/records'
import { route } from '../../lib/routes'
import { listCompetitions } from './competitions'
import { cancelPayment, readCompanionDesk, takePayment, tickDocument, welcome } from './desk'
import { liveDay } from './live'
import { markCompared, scoringContext } from './scoring'
import { competitionSheet, competitionSummary } from './sheets'

/**
 * Prefix of the paths here except the list of competitions, which a phone asks for before one is
 * chosen. Phones call these paths, so a change here moves them all at once and cuts off apps that
 * still ask for the old ones.
 */
const competition = '/app/tournaments/#tournamentId'

/**
 * `as const` keeps the literal path as the type. A template with something inserted would
 * otherwise be a plain `string`, while `competition` needs no such help, being a constant without
 * insertions.
 */
const desk = `${competition}/greffe` as const
/** Who gets in is what roles permit at the desk, which its handlers look at, and refuse in words of their own. */
const atDesk = { right: 'marwen.registrations', level: ACL_READ_ONLY } as const
/**
 * Text rather than a number, since a licence may hold letters and an entry without one is sent
 * with a sign: entry 30001 becomes `#30001`. Welcoming and ticking share it as their `key`.
 * Payments don't, because their payer may also be a club or a group: there only `kind` is
 * required, and `key` and `keys` stay optional.
 */
const person = needed(text({ description: 'The licence, or # and the id of an entry without one' }))

/** What the companion app shows and does at a competition. */
export const companion = [
  route(
    get('/app/tournaments', {
      summary: 'List the competitions that the account may open, with its rights on each',
      right: 'signedIn',
      accounts: true,
    }),
    listCompetitions,
  ),
  route(
    get(`${competition}/summary`, {
      summary: 'List who is registered, for comparison with an online service',
      right: 'marwen.registrations',
    }),
    competitionSummary,
  ),
  route(
    get(`${competition}/details`, {
      summary: 'Tell what a competition is, with its events and officials',
      right: 'marwen.tournaments',
    }),
    competitionSheet,
  ),
  route(
    get(`${competition}/live`, {
      summary: 'Tell how far each session and target is, who comes next and what is tied',
      right: 'marwen.live',
      takes: { session: whole({ description: 'In place of the one that is being shot' }) },
      shared: true,
    }),
    liveDay,
  ),
  route(
    get(`${competition}/scoring`, {
      summary: 'Read the cards of a target, of an archer or of a scanned code',
      right: 'marwen.zedazire',
      takes: {
        session: whole(),
        target: whole(),
        scan: text({ description: 'The code of a score card or a target' }),
        quId: whole({ description: 'An archer’s entry' }),
      },
    }),
    scoringContext,
  ),
  route(
    post(`${competition}/scorecards/#quId/check`, {
      summary: 'Mark a distance of a card as compared with its paper, or take that back',
      description: 'A correction takes it back, too.',
      right: 'marwen.zedazire',
      needs: 'scorecards.check',
      takes: { distance: needed(whole({ minimum: 1, maximum: 8 })), checked: needed(flag()) },
    }),
    markCompared,
  ),

  route(
    get(desk, { ...atDesk, summary: 'Read who has arrived, and what people owe and have paid' }),
    readCompanionDesk,
  ),
  route(
    post(`${desk}/checkin`, {
      ...atDesk,
      summary: 'Welcome an archer, or take that back',
      takes: { key: person, checkedIn: needed(flag()) },
    }),
    welcome,
  ),
  route(
    post(`${desk}/documents`, {
      ...atDesk,
      summary: 'Tick a document of an archer, or no longer',
      takes: { key: person, documentId: needed(text()), checked: needed(flag()) },
    }),
    tickDocument,
  ),
  route(
    post(`${desk}/payments`, {
      ...atDesk,
      summary: 'Take a payment',
      description: 'Sent again with the same `clientId`, it is answered with the one that is stored.',
      takes: record<Fields>({
        required: ['clientId', 'payer'],
        properties: {
          clientId: { type: 'string', maxLength: 64 },
          payer: {
            type: 'object',
            required: ['kind'],
            properties: {
              kind: { type: 'string', enum: ['person', 'club', 'group'] },
              key: { type: 'string' },
              keys: { type: 'array', items: { type: 'string' } },
            },
          },
          sessions: { type: 'array', items: { type: 'integer' } },
          method: { type: 'string', enum: PAYMENT_METHODS },
          amountCents: { type: 'integer', description: 'All that is owed, where it is left out' },
          reference: { type: 'string' },
        },
      }),
    }),
    takePayment,
  ),
  route(
    post(`${desk}/payments/:paymentId/cancel`, { ...atDesk, summary: 'Cancel a payment that was entered in error' }),
    cancelPayment,
  ),
]
