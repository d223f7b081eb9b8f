import { compareCodes, groupBy, sum } from '../../collections'
import { STATUS_WITHDRAWN } from '../registrations/licence-statuses'
import { type DeskEntry, type GreffeBundle, personKey } from './bundle'
import { type Allocation, PAYMENT_METHODS, type Payment, type PaymentMethod } from './records'
import { centsIn, createPricing } from './tariffs'

// All that is owed and paid follows from what is stored, each time anew: no balance is kept anywhere. Phones read these
// records by their names.

/** One entry of a person: a start in a session. */
export interface Departure {
  entryId: number
  session: number
  sessionLabel: string
  division: string
  cls: string
  targetNo: string
  /** 1 for the person's first one in time. */
  rank: number
  tariffId: string
  tariffLabel: string
  listPriceCents: number
  /** What is due for it: nothing for who is exempt. */
  priceCents: number
  exempt: boolean
  unpriced: boolean
}

export interface LedgerPerson {
  key: string
  code: string
  firstName: string
  lastName: string
  /** The family name first. */
  name: string
  club: { code: string; name: string }
  entryIds: number[]
  departures: Departure[]
  dueCents: number
  paidCents: number
  /** Below 0 for who has paid too much. */
  balanceCents: number
  status: 'exempt' | 'free' | 'paid' | 'partial' | 'due'
  settled: boolean
  unpriced: boolean
  checkedIn: boolean
  checkedInAt: string
  note: string
  documents: Record<string, boolean>
  missingDocuments: string[]
  documentsOk: boolean
  ianseoStatus: number
  /** From all his starts. He owes for them until he is exempted. */
  withdrawn: boolean
  payments: Payment[]
}

export interface LedgerClub {
  code: string
  name: string
  people: LedgerPerson[]
  dueCents: number
  paidCents: number
  /** Paid by the club, and not for anybody yet. */
  creditCents: number
  balanceCents: number
  checkedIn: number
  settled: boolean
}

interface LedgerTotals {
  people: number
  checkedIn: number
  dueCents: number
  collectedCents: number
  outstandingCents: number
  unpriced: number
  byMethod: Record<PaymentMethod, number>
}

export interface GreffeLedger {
  people: LedgerPerson[]
  clubs: LedgerClub[]
  totals: LedgerTotals
}

type Stored = Omit<GreffeBundle, 'tournament' | 'invoices' | 'sent'>

/** Stands for the club of people without one. */
export const NO_CLUB = '—'

/** Money is spread in this order: it must be the same on every machine. */
const { compare } = new Intl.Collator('en', { sensitivity: 'base' })

export const allocationsOf = ({ allocations }: Payment): readonly Allocation[] => allocations ?? []

/** What of a payment is for nobody yet. */
export const creditOf = (payment: Payment) =>
  centsIn(payment.amountCents) - sum(allocationsOf(payment).map(({ amountCents }) => centsIn(amountCents)))

/** The code of the club that has paid; nothing where it was somebody else. */
export const payingClub = ({ payer }: Payment) => (payer?.kind === 'club' ? payer.key.trim() || NO_CLUB : undefined)

function statusOf(departures: readonly Departure[], dueCents: number, paidCents: number): LedgerPerson['status'] {
  if (departures.every(({ exempt }) => exempt)) return 'exempt'
  if (dueCents === 0) return 'free'
  if (paidCents >= dueCents) return 'paid'
  return paidCents > 0 ? 'partial' : 'due'
}

function createPeople({ entries, sessions, config, accPrices, persons, ianseo }: Stored, valid: readonly Payment[]) {
  const priceOf = createPricing({ config, accPrices })
  const sessionsByOrder = new Map(sessions.map((session) => [session.order, session]))
  const startOf = ({ session }: DeskEntry) => sessionsByOrder.get(session)?.start || '9999'
  const welcomed = new Set(ianseo.checkedIn)
  const required = (config.documents ?? []).filter((document) => document.required)

  const paid = new Map<string, { cents: number; payments: Payment[] }>()
  for (const payment of valid) {
    for (const { person, amountCents } of allocationsOf(payment)) {
      const found = paid.get(person) ?? { cents: 0, payments: [] }
      found.cents += centsIn(amountCents)
      if (found.payments.at(-1) !== payment) found.payments.push(payment)
      paid.set(person, found)
    }
  }

  function departureOf(entry: DeskEntry, index: number): Departure {
    const price = priceOf(entry)
    const listPriceCents = price.centsOf(index + 1)
    const exempt = entry.pays === 0
    return {
      entryId: entry.id,
      session: entry.session,
      sessionLabel: sessionsByOrder.get(entry.session)?.name ?? '',
      division: entry.division,
      cls: entry.cls,
      targetNo: entry.targetNo,
      rank: index + 1,
      tariffId: price.tariffId,
      tariffLabel: price.tariffLabel,
      listPriceCents,
      priceCents: exempt ? 0 : listPriceCents,
      exempt,
      unpriced: price.unpriced,
    }
  }

  function createPerson(key: string, own: DeskEntry[]): LedgerPerson {
    own.sort((a, b) => compareCodes(startOf(a), startOf(b)) || a.session - b.session || a.id - b.id)
    const [{ code, firstName, lastName, clubCode, clubName }] = own as [DeskEntry]
    const departures = own.map(departureOf)
    const dueCents = sum(departures.map(({ priceCents }) => priceCents))
    const { cents: paidCents, payments } = paid.get(key) ?? { cents: 0, payments: [] }
    const status = statusOf(departures, dueCents, paidCents)
    const { checkedInAt = '', note = '', documents = {} } = persons[key] ?? {}
    const missingDocuments = required.filter(({ id }) => !documents[id]).map(({ id }) => id)
    return {
      key,
      code,
      firstName,
      lastName,
      name: `${lastName} ${firstName}`.trim(),
      club: { code: clubCode, name: clubName },
      entryIds: own.map(({ id }) => id),
      departures,
      dueCents,
      paidCents,
      balanceCents: dueCents - paidCents,
      status,
      settled: status !== 'due' && status !== 'partial',
      unpriced: departures.some(({ unpriced }) => unpriced),
      checkedIn: checkedInAt !== '' || own.some(({ id }) => welcomed.has(id)),
      checkedInAt,
      note: note.trim(),
      documents,
      missingDocuments,
      documentsOk: missingDocuments.length === 0,
      ianseoStatus: Math.max(0, ...own.map(({ ianseoStatus }) => ianseoStatus)),
      withdrawn: own.every(({ ianseoStatus }) => ianseoStatus === STATUS_WITHDRAWN),
      payments,
    }
  }

  return [...groupBy(entries, personKey)]
    .map(([key, own]) => createPerson(key, own))
    .sort((a, b) => compare(a.name, b.name) || compareCodes(a.key, b.key))
}

function createClubs(people: readonly LedgerPerson[], valid: readonly Payment[]): LedgerClub[] {
  const credits = new Map<string, number>()
  for (const payment of valid) {
    const code = payingClub(payment)
    const left = creditOf(payment)
    if (code && left > 0) credits.set(code, (credits.get(code) ?? 0) + left)
  }
  const clubs = groupBy(people, ({ club }) => club.code.trim() || NO_CLUB)
  return [...clubs]
    .map(([code, members]): LedgerClub => {
      const dueCents = sum(members.map((member) => member.dueCents))
      const paidCents = sum(members.map((member) => member.paidCents))
      const creditCents = credits.get(code) ?? 0
      return {
        code,
        name: members[0]!.club.name.trim() || code,
        people: members,
        dueCents,
        paidCents,
        creditCents,
        balanceCents: dueCents - paidCents - creditCents,
        checkedIn: members.filter(({ checkedIn }) => checkedIn).length,
        settled: members.every(({ settled }) => settled),
      }
    })
    .sort((a, b) => compare(a.name, b.name))
}

function totalsOf(people: readonly LedgerPerson[], valid: readonly Payment[]): LedgerTotals {
  const byMethod = Object.fromEntries(PAYMENT_METHODS.map((method) => [method, 0])) as LedgerTotals['byMethod']
  for (const { method, amountCents } of valid) {
    byMethod[method in byMethod ? method : 'other'] += centsIn(amountCents)
  }
  return {
    people: people.length,
    checkedIn: people.filter(({ checkedIn }) => checkedIn).length,
    dueCents: sum(people.map(({ dueCents }) => dueCents)),
    collectedCents: sum(Object.values(byMethod)),
    outstandingCents: sum(people.map(({ balanceCents }) => Math.max(0, balanceCents))),
    unpriced: people.filter(({ unpriced }) => unpriced).length,
    byMethod,
  }
}

/** What everybody owes and has paid. */
export function buildGreffeLedger(stored: Stored): GreffeLedger {
  const valid = stored.payments.filter(({ cancelledAt }) => !cancelledAt)
  const people = createPeople(stored, valid)
  return { people, clubs: createClubs(people, valid), totals: totalsOf(people, valid) }
}

/** Spreads an amount over what people still owe, in the order of their names. */
export function allocateClubPayment(
  people: readonly Pick<LedgerPerson, 'key' | 'name' | 'balanceCents'>[],
  amountCents: number,
) {
  let unallocatedCents = Math.max(0, amountCents)
  const allocations: Allocation[] = []
  for (const { key, balanceCents } of people.toSorted((a, b) => compare(a.name.trim(), b.name.trim()))) {
    const share = Math.min(unallocatedCents, Math.max(0, centsIn(balanceCents)))
    if (!share) continue
    allocations.push({ person: key, amountCents: share })
    unallocatedCents -= share
  }
  return { allocations, unallocatedCents }
}

const hasPaid = (person?: LedgerPerson) => Boolean(person && person.dueCents > 0 && person.balanceCents <= 0)

/**
 * The entries whose mark of Ianseo changes with what people owe and have paid. Whoever gets money back and still owes
 * has none, even if the price had risen since he paid.
 */
export function ianseoPaymentChanges(
  before: Pick<GreffeLedger, 'people'>,
  after: Pick<GreffeLedger, 'people'>,
): { paid: number[]; unpaid: number[] } {
  const former = new Map(before.people.map((person) => [person.key, person]))
  const changes: { paid: number[]; unpaid: number[] } = { paid: [], unpaid: [] }
  for (const person of after.people) {
    const was = former.get(person.key)
    const getsBack = person.dueCents > 0 && person.paidCents < (was?.paidCents ?? 0)
    if (hasPaid(person) && !hasPaid(was)) changes.paid.push(...person.entryIds)
    if (!hasPaid(person) && (hasPaid(was) || getsBack)) changes.unpaid.push(...person.entryIds)
  }
  return changes
}

/** Payments that count as collected and stand with nobody, since a licence was corrected or somebody removed. */
export function strayPayments({ people, clubs }: GreffeLedger, payments: readonly Payment[]): Payment[] {
  const keys = new Set(people.map(({ key }) => key))
  const codes = new Set(clubs.map(({ code }) => code))
  return payments.filter((payment) => {
    if (payment.cancelledAt) return false
    if (allocationsOf(payment).some(({ person }) => !keys.has(person))) return true
    const code = payingClub(payment)
    return code !== undefined && !codes.has(code) && creditOf(payment) > 0
  })
}
