import { groupBy, sum } from '../../collections'
import type { GreffeBundle } from './bundle'
import { allocationsOf, type GreffeLedger, type LedgerPerson } from './ledger'
import { newRecordId } from './money'
import type { NewPayment, Payment, PaymentMethod, Tariff } from './records'
import { centsIn } from './tariffs'

// What the online registration service tells of money; any of it may be missing.

/** The payment of an entry there. */
export interface OnlineEntryPayment {
  id?: string | number
  fftaLicence?: string
  /** `paid` once it is. */
  paymentStatus?: string
  /** Of entries that were paid together. */
  paymentGroupId?: string | number | null
  paidAmountCents?: number | null
  priceCents?: number | null
  paidAt?: string | null
  paymentMethod?: string | null
}

export interface OnlinePrices {
  priceCents?: number | null
  /** For age categories such as S1. */
  categoryPrices?: { category?: string; priceCents?: number }[] | null
}

export interface OnlinePayments {
  competition?: OnlinePrices
  entries?: { items?: OnlineEntryPayment[] }
  payments?: { clubPayments?: OnlineClubPayment[] }
}

export interface OnlineClubPayment {
  id?: string | number
  amountCents?: number
  paidAt?: string
  method?: string
  reference?: string
  clubName?: string
}

/** An archer who has paid here, as the service is told. */
export interface PushedPayment {
  fftaLicence: string
  method: PaymentMethod
  amountCents: number
  paidAt: string
}

const entryIdOf = ({ id }: OnlineEntryPayment) => `insc:e:${id}`
const licenceOf = ({ fftaLicence }: OnlineEntryPayment) =>
  String(fftaLicence ?? '')
    .trim()
    .toUpperCase()
const isPaid = ({ paymentStatus }: OnlineEntryPayment) => paymentStatus === 'paid'

/** Whether the service says what it costs to shoot. */
export const hasOnlinePrices = ({ priceCents, categoryPrices }: OnlinePrices = {}) =>
  centsIn(priceCents) !== 0 || Boolean(categoryPrices?.length)

/** The service's prices as tariffs; nothing where one of them cannot be read, since others would pay in its place. */
export function tariffsFromInscriptions({ priceCents, categoryPrices }: OnlinePrices): Tariff[] | undefined {
  const isPrice = (price: unknown): price is number => Number.isInteger(price) && Number(price) >= 0
  const categories = Array.isArray(categoryPrices) ? categoryPrices : []
  const tariffs = categories.flatMap((item): Tariff[] => {
    const category = String(item?.category ?? '')
      .trim()
      .toUpperCase()
    if (!category || !isPrice(item.priceCents)) return []
    return [{ id: `online-${category}`, label: category, classes: [`${category}*`], ranks: [item.priceCents] }]
  })
  if (tariffs.length < categories.length || !isPrice(priceCents ?? 0)) return
  return priceCents ? [...tariffs, { id: 'online', label: '', ranks: [priceCents] }] : tariffs
}

/**
 * The payments that were made on the service, each under the id that it has there: the store takes up what is new.
 * `unmatched` counts those of archers who are not registered here.
 */
export function onlinePayments(
  { entries, payments }: OnlinePayments,
  { people }: GreffeLedger,
  { sent }: Pick<GreffeBundle, 'sent'>,
) {
  const known = new Map(people.map((person) => [person.key, person]))
  const paid = (entries?.items ?? []).filter(isPaid)
  const matched = paid.flatMap((entry) => {
    const person = known.get(licenceOf(entry))
    return person ? [{ entry, person }] : []
  })

  const single = matched
    .filter(({ entry }) => !entry.paymentGroupId)
    .map(({ entry, person }): NewPayment => {
      const amountCents = centsIn(entry.paidAmountCents ?? entry.priceCents)
      return {
        id: newRecordId(),
        at: entry.paidAt ?? undefined,
        amountCents,
        method: entry.paymentMethod as PaymentMethod,
        payer: { kind: 'person', key: person.key, label: person.name },
        allocations: [{ person: person.key, amountCents }],
        source: 'inscriptions',
        externalId: entryIdOf(entry),
      }
    })

  const groups = groupBy(
    // Who is marked since he has paid here is no part of what his club has paid there.
    matched.filter(({ entry }) => entry.paymentGroupId && !sent.includes(entryIdOf(entry))),
    ({ entry }) => String(entry.paymentGroupId),
  )
  const grouped = [...groups].map(([id, members]): NewPayment => {
    const club = payments?.clubPayments?.find((payment) => String(payment.id) === id)
    const allocations = members.map(({ entry, person }) => ({
      person: person.key,
      amountCents: centsIn(entry.priceCents),
    }))
    const first = members[0]!.person.club
    return {
      id: newRecordId(),
      at: club?.paidAt,
      amountCents: centsIn(club?.amountCents) || sum(allocations.map(({ amountCents }) => amountCents)),
      method: club?.method as PaymentMethod,
      reference: club?.reference,
      payer: { kind: 'club', key: first.code, label: club?.clubName?.trim() || first.name },
      allocations,
      source: 'inscriptions',
      externalId: `insc:g:${id}`,
    }
  })

  return {
    payments: [...single, ...grouped].filter(({ amountCents }) => amountCents > 0),
    unmatched: paid.length - matched.length,
  }
}

const lastOf = (payments: readonly Payment[]) =>
  payments.reduce((last, payment) => (payment.at >= last.at ? payment : last))

function pushedPayment({ key, code, dueCents, balanceCents, payments }: LedgerPerson): PushedPayment[] {
  const taken = payments.filter(({ source }) => source !== 'inscriptions')
  if (!code.trim() || dueCents <= 0 || balanceCents > 0 || !taken.length) return []
  const own = taken.flatMap(allocationsOf).filter(({ person }) => person === key)
  const { method, at } = lastOf(taken)
  const amountCents = sum(own.map(({ amountCents }) => centsIn(amountCents)))
  return [{ fftaLicence: code.trim(), method, amountCents, paidAt: at }]
}

/**
 * Who has paid here in full, and still has to pay as the service knows it, with the entries there that it will mark: as
 * paid entries they would come back, and be counted twice.
 */
export function inscriptionsPushItems({ people }: GreffeLedger, { entries }: OnlinePayments) {
  const unpaid = groupBy(
    (entries?.items ?? []).filter((entry) => !isPaid(entry)),
    licenceOf,
  )
  const items = people.flatMap(pushedPayment).filter(({ fftaLicence }) => unpaid.has(fftaLicence.toUpperCase()))
  const marked = items.flatMap(({ fftaLicence }) => unpaid.get(fftaLicence.toUpperCase())!)
  return { items, externalIds: marked.map(entryIdOf) }
}
