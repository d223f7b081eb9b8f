import { badRequest } from '../../errors'
import { isRecord } from '../../records'
import { type GreffeBundle, personKey } from './bundle'
import {
  allocateClubPayment,
  allocationsOf,
  buildGreffeLedger,
  creditOf,
  type GreffeLedger,
  NO_CLUB,
  payingClub,
} from './ledger'
import { type Allocation, type NewPayment, PAYMENT_METHODS, type Payment, type PaymentMethod } from './records'
import { centsIn } from './tariffs'

const isMethod = (method: unknown): method is PaymentMethod => PAYMENT_METHODS.some((one) => one === method)

/** Phones may send one hours after it was taken. */
const timeOf = (at: unknown) => {
  const moment = new Date(typeof at === 'string' ? at : Number.NaN)
  return Number.isNaN(moment.getTime()) ? new Date().toISOString() : String(at)
}

const textOf = (value: unknown) => String(value ?? '').trim()

/** As entries hold it, which have none for people without a club. */
const clubCodeOf = (key = '') => (key.trim() === NO_CLUB ? '' : key.trim())

/** How the money is spread, where whoever took it has not said so: all to the archer who pays, or over the club. */
function allocate(
  { clubs }: GreffeLedger,
  { kind, key }: Pick<Payment['payer'], 'kind' | 'key'>,
  { amountCents, people }: Pick<NewPayment, 'amountCents' | 'people'>,
): Allocation[] {
  if (kind === 'person') return [{ person: key, amountCents }]
  const { people: members = [] } = clubs.find(({ code }) => kind === 'club' && code === (key || NO_CLUB)) ?? {}
  const chosen = Array.isArray(people) ? members.filter((member) => people.includes(member.key)) : members
  return allocateClubPayment(chosen, amountCents).allocations
}

/** What the caller has said of whom the money is for; nothing where that is left out. */
const givenAllocations = ({ allocations }: Pick<NewPayment, 'allocations'>): Allocation[] | undefined =>
  Array.isArray(allocations)
    ? allocations
        .filter(isRecord)
        .map(({ person, amountCents }) => ({ person: textOf(person), amountCents: centsIn(amountCents) }))
    : undefined

const KINDS = ['person', 'club', 'group'] as const
const kindOf = (payer: NewPayment['payer']) => KINDS.find((kind) => kind === payer?.kind) ?? 'person'

/** The desk with those alone whom a payment may settle or reopen: the balances of all others take most of its time. */
export function deskOfPayer(bundle: GreffeBundle, payment: Pick<NewPayment, 'payer' | 'allocations'>) {
  const { payer } = payment
  const keys = new Set(givenAllocations(payment)?.map(({ person }) => person))
  if (payer?.kind === 'club') {
    for (const entry of bundle.entries)
      if (entry.clubCode.trim() === clubCodeOf(textOf(payer.key))) keys.add(personKey(entry))
  } else if (payer?.key) keys.add(textOf(payer.key))
  return {
    ...bundle,
    entries: bundle.entries.filter((entry) => keys.has(personKey(entry))),
    payments: bundle.payments.filter(
      (one) => one.payer?.kind === 'club' || allocationsOf(one).some(({ person }) => keys.has(person)),
    ),
  }
}

/**
 * A payment as it is stored, with all that was left out. Money that was taken lies in the box: it is recorded whoever
 * was quicker, and even for somebody who is no longer there.
 */
export function completePayment(id: string, given: NewPayment, ledger: GreffeLedger): Payment {
  const amountCents = centsIn(given.amountCents)
  if (amountCents <= 0) throw badRequest('greffe.errors.invalidAmount')
  const kind = kindOf(given.payer)
  const key = textOf(given.payer?.key)
  const found =
    kind === 'club' ? ledger.clubs.find(({ code }) => code === key) : ledger.people.find((person) => person.key === key)
  const { externalId, sessions, by, cancelledAt, cancelledBy } = given
  return {
    id,
    at: timeOf(given.at),
    amountCents,
    method: isMethod(given.method) ? given.method : 'other',
    reference: textOf(given.reference),
    note: textOf(given.note),
    payer: { kind, key, label: textOf(given.payer?.label) || found?.name || key },
    allocations: givenAllocations(given) ?? allocate(ledger, { kind, key }, { ...given, amountCents }),
    source: given.source ?? 'greffe',
    ...(externalId && { externalId }),
    ...(sessions && { sessions }),
    ...(by && { by }),
    ...(found && amountCents > found.balanceCents && { tooMuch: true }),
    ...(cancelledAt && { cancelledAt }),
    ...(cancelledBy && { cancelledBy }),
  }
}

/** What becomes of a stored payment that is handed in again: it can only be cancelled, and stays so. */
export const handedInAgain = (stored: Payment, { cancelledAt, cancelledBy }: NewPayment): Payment =>
  stored.cancelledAt || !cancelledAt ? stored : { ...stored, cancelledAt, ...(cancelledBy && { cancelledBy }) }

/** The payments with one in place of that of the same id, or behind all others. */
export const withPayment = (payments: GreffeBundle['payments'], payment: Payment) => [
  ...payments.filter(({ id }) => id !== payment.id),
  payment,
]

/**
 * The payments that a cancelled one changes: what its club has paid besides, such as at another desk, is now for the same
 * archers. They would be asked for money that lies in the box.
 */
export function paidFromCredit(bundle: GreffeBundle, cancelled: Payment): Payment[] {
  const club = payingClub(cancelled)
  const reopened = new Set(allocationsOf(cancelled).map(({ person }) => person))
  let payments = withPayment(bundle.payments, cancelled)
  const hasCredit = (payment: Payment) => !payment.cancelledAt && payingClub(payment) === club && creditOf(payment) > 0
  return (club ? payments.filter(hasCredit) : []).map((payment) => {
    const people = buildGreffeLedger({ ...bundle, payments }).people.filter(({ key }) => reopened.has(key))
    const { allocations } = allocateClubPayment(people, creditOf(payment))
    const next = { ...payment, allocations: [...allocationsOf(payment), ...allocations] }
    payments = withPayment(payments, next)
    return next
  })
}
