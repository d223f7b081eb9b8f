/*
 * Declares the operations of the registration desk: the route of each, the right and locks that go
 * with it, the fields that it takes and the sentences that describe it. Nothing is read or written
 * here; the declarations are typed against GreffeStore, whose methods do the work. Options that
 * several operations share are spread into them, so a change to one of these constants reaches all
 * that spread it. Where a `was` is taken, it decides between replacing what is stored and changing
 * single fields.
 */
import { isRecord } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post, put } from '../operations/declare'
import { flag, ids, items, kind, needed, record, text, texts, WAS } from '../operations/fields'
import type { GreffeStore } from './greffe.store'
import type { DeskConfig, DeskRecord, NewInvoice, NewPayment } from './records'

const right = 'marwen.registrations'
const refusal = 'Invalid tournament id'
/**
 * Reaches each operation that writes, through `receives` or `collects`; getBundle, which only
 * reads, names no locks.
 */
const locks = LOCK_BITS.accreditation
/**
 * For what concerns the archers themselves, savePerson and saveNote. It differs from `collects` in
 * `needs` alone.
 */
const receives = { refusal, right, locks, needs: 'greffe.checkin' } as const
/**
 * For whatever touches prices, exemptions, payments or invoices.
 */
const collects = { refusal, right, locks, needs: 'greffe.payment' } as const

/** Without it, a record replaces the stored one; with it, only the fields that it names change. */
const was = <Value extends object>() =>
  kind({ ...WAS, description: `${WAS.description}. With it, only the fields that are named change` }, (given) =>
    isRecord(given) ? (given as Value) : undefined,
  )()

/**
 * A list of entry ids that differs from its siblings by its description alone.
 */
const entries = (description: string) => ids({ description })
/**
 * For savePerson, what is stored means the entries under the person's key. For a payment it means
 * the ledger before and after, compared. Naming one of `paid` and `unpaid` switches that
 * comparison off for both: the list that is left out then counts as empty.
 */
const OWN_ENTRIES = 'The entries that Ianseo marks; left out, they follow from what is stored'
/**
 * What savePerson takes besides `was`. `documents` holds a yes or no for each document, such as {
 * licence: true, medical: false }. `checkIn` has three states in the store: true marks the
 * entries, false takes the marks away, and left out it leaves them as they are.
 */
const person = {
  record: record<DeskRecord>({
    properties: {
      checkedInAt: { type: 'string', format: 'date-time' },
      documents: { type: 'object', additionalProperties: { type: 'boolean' } },
    },
  }),
  enIds: entries(OWN_ENTRIES),
  checkIn: flag({ description: 'Welcomes somebody, or takes that back' }),
}

/** The desk that receives archers and their money. */
export const greffeOperations = operationsOf<GreffeStore>()({
  getBundle: get('/tournaments/#tournamentId/greffe', {
    summary: 'Read the archers, prices, payments and invoices of the registration desk',
    refusal,
    right,
  }),

  saveConfig: put('/tournaments/#tournamentId/greffe/config', {
    ...collects,
    summary: 'Change the prices, documents and papers of the desk',
    keys: [],
    takes: { config: record<DeskConfig>(), was: was<{ config?: DeskConfig }>() },
  }),

  savePerson: put('/tournaments/#tournamentId/greffe/persons/:personKey', {
    ...receives,
    summary: 'Welcome an archer, or tick a document',
    description: 'The key is the licence, or # and the id of an entry without one.',
    keys: [],
    kept: true,
    takes: { ...person, was: was<{ record?: DeskRecord }>() },
  }),

  saveNote: put('/tournaments/#tournamentId/greffe/persons/:personKey/note', {
    ...receives,
    summary: 'Write a note about an archer',
    keys: [],
    takes: { note: text(), was: was<{ note?: string }>() },
  }),

  setExempt: put('/tournaments/#tournamentId/greffe/exempt', {
    ...collects,
    summary: 'Exempt entries from paying, or no longer',
    keys: ['enIds', 'person'],
    kept: true,
    takes: {
      enIds: entries('Several entries'),
      person: text({ description: 'Or the key of somebody, for all of his entries' }),
      exempt: flag(),
      was: was<{ exempt: Record<number, boolean> }>(),
    },
  }),

  savePayment: put('/tournaments/#tournamentId/greffe/payments/:paymentId', {
    ...collects,
    summary: 'Record a payment, or cancel it',
    description: 'Once stored, it can only be cancelled: anything else is answered with what is stored.',
    keys: [],
    kept: true,
    takes: {
      payment: needed(
        record<NewPayment>({
          description: 'What is left out follows from the payer, such as whom the money is for',
          required: ['amountCents', 'payer'],
          properties: {
            amountCents: { type: 'integer', minimum: 1 },
            method: { type: 'string', enum: ['cash', 'card', 'cheque', 'transfer', 'other'] },
            reference: { type: 'string' },
            payer: {
              type: 'object',
              properties: { kind: { type: 'string', enum: ['person', 'club', 'group'] }, key: { type: 'string' } },
            },
            people: {
              type: 'array',
              items: { type: 'string' },
              description: 'The archers for whom a club pays, by their keys; left out, all who still owe',
            },
            cancelledAt: { type: 'string', format: 'date-time' },
          },
        }),
      ),
      paid: entries(OWN_ENTRIES),
      unpaid: entries(OWN_ENTRIES),
    },
  }),

  importPayments: post('/tournaments/#tournamentId/greffe/payments/import', {
    ...collects,
    summary: 'Record payments of the online registration service, each of them once',
    keys: [],
    takes: { payments: items<NewPayment>(), paid: entries(OWN_ENTRIES) },
  }),

  rememberSent: post('/tournaments/#tournamentId/greffe/payments/sent', {
    ...collects,
    summary: 'Remember which entries the online registration service hears from here to be paid',
    description: 'They are never imported.',
    keys: ['externalIds'],
    takes: { externalIds: texts('Missing externalIds') },
  }),

  issueInvoice: post('/tournaments/#tournamentId/greffe/invoices', {
    ...collects,
    summary: 'Issue an invoice under the next number',
    description: 'What is left out follows from the payer.',
    takes: { invoice: needed(record<NewInvoice>()) },
    // Two computers would give the same number.
    linked: 'web',
  }),
})
