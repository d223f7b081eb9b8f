/*
 * Serves the desk of a competition to phones: it shows the state, checks archers in, ticks
 * documents, takes payments and cancels them. A write first asks which actions the caller is
 * permitted, then reads the desk, finds whom or what it concerns, saves, and answers with the
 * whole desk read again. No state is kept here between requests. Taking a payment holds the desk
 * lock from reading the debt to writing, because the amount depends on that debt.
 */
import { createHash } from 'node:crypto'
import { sum } from '../../../../core/collections'
import type { Database } from '../../../../core/db/database'
import { ACL_READ_WRITE } from '../../../../core/engine/access/access-rules'
import { createGreffeStore, deskLock, readDesk } from '../../../../core/engine/greffe/greffe.store'
import {
  allocateClubPayment,
  allocationsOf,
  type GreffeLedger,
  type LedgerPerson,
} from '../../../../core/engine/greffe/ledger'
import { type NewPayment, PAYMENT_METHODS, type Payment } from '../../../../core/engine/greffe/records'
import { badRequest, codedError } from '../../../../core/errors'
import { integer } from '../../../../core/numbers'
import { type Fields, recordOf } from '../../../../core/records'
import { isAllowed, requireCaller } from '../../access/caller'
import { textOf, textsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { ipNumber } from '../greffe/greffe'
import { hasRoles, mayDo } from '../roles/permissions'

const SHOWN_PAYMENTS = 50
const CLIENT_ID_LENGTH = 64
const REFERENCE_LENGTH = 80

type DeskAction = 'checkin' | 'payment'

/** What who asks may do at the desk: as his roles permit, or all of it with a right to write there given by hand. */
async function actionsOf(request: ApiRequest, tournamentId: number): Promise<Record<DeskAction, boolean>> {
  // Roles decide for an owner and for whoever has them. Only without either does the right on
  // registrations count, and then it opens both actions together.
  if (!(await requireCaller(request)).isOwner && !(await hasRoles(request))) {
    const mayWrite = await isAllowed(request, { module: 'marwen.registrations', level: ACL_READ_WRITE, tournamentId })
    return { checkin: mayWrite, payment: mayWrite }
  }
  return {
    checkin: await mayDo(request, 'greffe.checkin', tournamentId),
    payment: await mayDo(request, 'greffe.payment', tournamentId),
  }
}

const refused = (status: number, code: string, message: string, fields: object = {}) =>
  codedError(code, message, { status, ...fields })

/**
 * One of the named actions is enough. The whole set comes back, so that a handler can show the
 * desk without working out the rights a second time.
 */
async function requireAction(request: ApiRequest, tournamentId: number, ...actions: DeskAction[]) {
  const can = await actionsOf(request, tournamentId)
  if (actions.some((action) => can[action])) return can
  throw refused(403, 'GREFFE_FORBIDDEN', 'Ton rôle ne permet pas cette action au greffe.')
}

async function requireDesk(db: Database, tournamentId: number) {
  const { bundle, ledger } = await readDesk(db, tournamentId)
  if (bundle.tournament) return { ...bundle, tournament: bundle.tournament, ledger }
  throw refused(404, 'TOURNAMENT_NOT_FOUND', 'Compétition introuvable sur ce Marwen.')
}

/**
 * Passes on everything but the payments, so a field added to LedgerPerson reaches the phones
 * unless it is taken out here too.
 */
const personShown = ({ payments: _, ...person }: LedgerPerson) => person

const paymentShown = (payment: Payment) => ({
  id: payment.id,
  at: payment.at,
  amountCents: payment.amountCents,
  method: payment.method ?? 'other',
  payer: payment.payer,
  people: allocationsOf(payment).map(({ person }) => person),
  cancelled: Boolean(payment.cancelledAt),
  source: payment.source,
})

async function showDesk({ db }: ApiRequest, tournamentId: number, can: Record<DeskAction, boolean>) {
  const { tournament, sessions, config, payments, ledger } = await requireDesk(db, tournamentId)
  const { id, code, name, currency } = tournament
  // Clubs name their people by key only, to be looked up among people. Of 60 payments the last 50
  // are shown, number 60 first; the totals come from the ledger and are not cut down with the
  // list.
  return {
    tournament: { id, code, name, currency },
    sessions,
    documents: config.documents,
    methods: PAYMENT_METHODS,
    people: ledger.people.map(personShown),
    clubs: ledger.clubs.map((club) => ({ ...club, people: club.people.map(({ key }) => key) })),
    totals: ledger.totals,
    payments: payments.slice(-SHOWN_PAYMENTS).reverse().map(paymentShown),
    can,
  }
}

/** The desk as it stands, for who may do anything there. */
export const readCompanionDesk = async (request: ApiRequest, tournamentId: number) =>
  showDesk(request, tournamentId, await requireAction(request, tournamentId, 'checkin', 'payment'))

function findPerson({ people }: GreffeLedger, typed: unknown): LedgerPerson {
  const key = textOf(typed).trim()
  // Upper case is tried for what is typed by hand, the exact form for keys that hold lower case: '
  // anna ' finds ANNA.
  const found = people.find((person) => person.key === key.toUpperCase() || person.key === key)
  if (found) return found
  throw refused(404, 'GREFFE_PERSON_NOT_FOUND', 'Archer introuvable dans cette compétition.')
}

/**
 * Within an exclusive block its handle must be passed as the second argument; otherwise the write
 * goes through the request's own database.
 */
const storeOf = ({ db, address }: ApiRequest, within: Database = db) =>
  createGreffeStore(within, { fromIp: ipNumber(address) })

/** Welcomes an archer, or takes that back. Of several phones that do so, the first one counts. */
export async function welcome(request: ApiRequest, tournamentId: number, { key, checkedIn }: Fields) {
  const can = await requireAction(request, tournamentId, 'checkin')
  const person = findPerson((await requireDesk(request.db, tournamentId)).ledger, key)
  // Only a literal true checks in; false, a missing value or the text 'true' takes the check-in
  // back.
  await storeOf(request).savePerson(tournamentId, person.key, { checkIn: checkedIn === true, was: {} })
  return showDesk(request, tournamentId, can)
}

/** Ticks one document of an archer; whatever colleagues tick meanwhile stays. */
export async function tickDocument(request: ApiRequest, tournamentId: number, { key, documentId, checked }: Fields) {
  const can = await requireAction(request, tournamentId, 'checkin')
  const person = findPerson((await requireDesk(request.db, tournamentId)).ledger, key)
  // Keeps letters, digits, underscore, dot and hyphen, since the id becomes a property name in the
  // record. Of '?!' nothing is left, and it is refused.
  const id = textOf(documentId).replace(/[^\w.-]/g, '')
  if (!id) throw badRequest('Document inconnu.')
  const record = { documents: { [id]: checked === true } }
  await storeOf(request).savePerson(tournamentId, person.key, { record, was: {} })
  return showDesk(request, tournamentId, can)
}

interface Payers {
  payer: { kind: 'person' | 'club' | 'group'; key: string; label: string }
  people: LedgerPerson[]
}

/** Whom a payment is for. */
function findPayers({ people, clubs }: GreffeLedger, given: Fields): Payers {
  const { kind, key, keys } = given
  const typed = textOf(key).trim()
  if (kind === 'person') {
    const person = people.find((one) => one.key === typed || one.key === typed.toUpperCase())
    if (person) return { payer: { kind, key: person.key, label: person.name }, people: [person] }
  } else if (kind === 'club') {
    const club = clubs.find(({ code }) => code === typed)
    if (club) return { payer: { kind, key: club.code, label: club.name }, people: club.people }
  } else if (kind === 'group') {
    // In a set, repeated keys count once. Every wanted key must be found: ANNA and X find one of
    // two and fail, and so does an empty list.
    const wanted = new Set(textsOf(keys).map((one) => one.trim().toUpperCase()))
    const found = people.filter((one) => wanted.has(one.key.toUpperCase()))
    const label = `${found.length} archer(s)`
    if (found.length && found.length === wanted.size) return { payer: { kind, key: '', label }, people: found }
  } else throw badRequest('Payeur inconnu.')
  throw refused(404, 'GREFFE_PERSON_NOT_FOUND', 'Archer ou club introuvable dans cette compétition.')
}

/** What somebody owes now, for all his starts or for those in some sessions. */
function owedBy({ balanceCents, departures }: LedgerPerson, sessions: readonly number[]) {
  const ofSessions = departures.filter(({ session }) => sessions.includes(session))
  const asked = sessions.length ? sum(ofSessions.map(({ priceCents }) => priceCents)) : balanceCents
  // Never more than the balance and never below zero. With 2000 owed, session 2 at 800 gives 800;
  // with 500 left it gives 500; a balance of -100 gives 0.
  return Math.max(0, Math.min(balanceCents, asked))
}

/** The payment that a phone asks for, by what is owed at this moment. */
function draftPayment(ledger: GreffeLedger, asked: Fields, by: string): NewPayment {
  const { payer, people } = findPayers(ledger, recordOf(asked.payer))
  const chosen = Array.isArray(asked.sessions) ? asked.sessions.flatMap((session) => integer(session) ?? []) : []
  const sessions = [...new Set(chosen)]
  // Copies of the people with the balance limited to the chosen sessions, so that the sharing out
  // below sees only that part of the debt.
  const owing = people.map((person) => ({ ...person, balanceCents: owedBy(person, sessions) }))
  const dueCents = sum(owing.map(({ balanceCents }) => balanceCents))
  const given = asked.amountCents
  // No amount means all that is due. Text that is no number, or a negative amount, becomes 0 and
  // is refused on the next line, as is a due sum of 0.
  const amountCents = given === undefined || given === null ? dueCents : Math.max(0, Math.round(Number(given)) || 0)
  if (!amountCents) throw refused(400, 'GREFFE_NOTHING_DUE', 'Rien à payer pour cette sélection.')

  // A person is credited with the full amount, even beyond the debt. For a club or group it is
  // shared out among the people; a remainder is accepted from a club and refused for a group.
  const { allocations, unallocatedCents } =
    payer.kind === 'person'
      ? { allocations: [{ person: payer.key, amountCents }], unallocatedCents: 0 }
      : allocateClubPayment(owing, amountCents)
  if (payer.kind === 'group' && unallocatedCents) {
    const message = 'Le montant dépasse ce que doivent ces archers.'
    throw refused(400, 'GREFFE_AMOUNT_TOO_HIGH', message, { dueCents })
  }
  return {
    at: `${new Date().toISOString().slice(0, 19)}Z`,
    amountCents,
    payer,
    allocations,
    sessions,
    by,
    source: 'pellick',
    method: asked.method as Payment['method'],
    reference: textOf(asked.reference).trim().slice(0, REFERENCE_LENGTH),
  }
}

/** Takes a payment. A phone that sends it again, since it heard no answer, gets the one that is stored. */
export async function takePayment(request: ApiRequest, tournamentId: number, asked: Fields) {
  const can = await requireAction(request, tournamentId, 'payment')
  const clientId = textOf(asked.clientId).trim()
  if (!clientId || clientId.length > CLIENT_ID_LENGTH) throw badRequest('Identifiant de paiement manquant.')
  // The same client id in the same competition gives the same 16 characters, so a repeat leads to
  // the stored payment. The competition is part of the hash, so the client id may recur in another
  // one.
  const id = createHash('sha256').update(`${tournamentId}|${clientId}`).digest('hex').slice(0, 16)
  const { user } = await requireCaller(request)

  // What is owed must still be so when the payment is written: a colleague may take money for the same people.
  const payment = await request.db.exclusive(async (db) => {
    // Read through the handle of the exclusive block, not before it, so the debt includes what the
    // previous holder of the lock has written.
    const { payments, ledger } = await requireDesk(db, tournamentId)
    const stored = payments.find((one) => one.id === id)
    // Comes before the draft: a repeat would otherwise be refused as nothing due, or be worked out
    // with another amount. A cancelled payment is returned as it is.
    if (stored) return stored
    const drafted = { payment: draftPayment(ledger, asked, user) }
    return (await storeOf(request, db).savePayment(tournamentId, id, drafted)).payment
  }, deskLock(tournamentId))
  return { ...(await showDesk(request, tournamentId, can)), payment }
}

/** Cancels a payment that was entered in error. It stays in the list. */
export async function cancelPayment(request: ApiRequest, tournamentId: number, paymentId: string) {
  const can = await requireAction(request, tournamentId, 'payment')
  const { payments } = await requireDesk(request.db, tournamentId)
  const stored = payments.find(({ id }) => id === paymentId)
  if (!stored) throw refused(404, 'GREFFE_PAYMENT_NOT_FOUND', 'Paiement introuvable.')
  const { user: cancelledBy } = await requireCaller(request)
  const cancelledAt = `${new Date().toISOString().slice(0, 19)}Z`
  // The stored payment is written back whole under its own id with two fields added, so amount and
  // allocations remain on record.
  await storeOf(request).savePayment(tournamentId, paymentId, { payment: { ...stored, cancelledAt, cancelledBy } })
  return showDesk(request, tournamentId, can)
}
