/*
 * Checks the ledger from stored entries and payments to balances, club payments, marks for Ianseo
 * and stray payments, and the reading of typed amounts. Three builders make a valid entry, payment
 * and bundle, so that a test names only what matters to it. The ledger is built anew for each
 * state, and a change is tested by comparing two ledgers.
 */
import { expect, test } from 'vitest'
import type { DeskEntry, GreffeBundle } from './bundle'
import { allocateClubPayment, buildGreffeLedger, ianseoPaymentChanges, strayPayments } from './ledger'
import { parseAmount } from './money'
import type { Payment } from './records'

/**
 * The code serves as the family name too, so people sort by their codes. Everybody is in club A
 * unless a test says otherwise.
 */
const entry = (id: number, code: string, changes: Partial<DeskEntry> = {}): DeskEntry => ({
  id,
  code,
  firstName: '',
  lastName: code,
  division: 'CL',
  cls: 'S1H',
  ageClass: '',
  pays: 1,
  ianseoStatus: 0,
  session: 1,
  targetNo: '',
  clubCode: 'A',
  clubName: 'Archers',
  ...changes,
})

/**
 * The allocation follows the amount, so the whole payment goes to ANNA and leaves no credit unless
 * the allocations are replaced.
 */
const payment = (amountCents: number, changes: Partial<Payment> = {}): Payment => ({
  id: 'p00001',
  at: '2026-05-16T08:00:00Z',
  amountCents,
  method: 'cash',
  reference: '',
  note: '',
  payer: { kind: 'person', key: 'ANNA', label: 'Anna' },
  source: 'greffe',
  allocations: [{ person: 'ANNA', amountCents }],
  ...changes,
})

/**
 * The one tariff asks 1200 for a first start and 800 for those after it, which the amounts
 * expected below rest on.
 */
const bundle = (entries: DeskEntry[], changes: Partial<GreffeBundle> = {}): GreffeBundle => ({
  tournament: null,
  sessions: [],
  accPrices: [],
  persons: {},
  payments: [],
  invoices: [],
  sent: [],
  ianseo: { checkedIn: [], paid: [] },
  config: { tariffs: [{ id: 't', ranks: [1200, 800] }] },
  entries,
  ...changes,
})

test('the price falls with each start in time, not in the order of entries', () => {
  // The order numbers contradict the dates on purpose. A session without a start counts as the
  // last.
  const sessions = [
    { order: 1, name: 'Sunday', start: '2026-05-17 09:00:00' },
    { order: 2, name: 'Saturday', start: '2026-05-16 09:00:00' },
    { order: 3, name: 'Some day', start: '' },
  ]
  // Case and spaces around a code must not make a second person, or each would pay the price of a
  // first start.
  const entries = [
    entry(1, 'anna'),
    entry(2, 'ANNA ', { session: 3 }),
    entry(3, 'ANNA', { session: 2, division: 'CO' }),
  ]
  const { people } = buildGreffeLedger(bundle(entries, { sessions }))
  expect(people).toHaveLength(1)
  expect(people[0]!.departures.map(({ sessionLabel, priceCents }) => [sessionLabel, priceCents])).toEqual([
    ['Saturday', 1200],
    ['Sunday', 800],
    ['Some day', 800],
  ])
})

test('whoever shoots once more has not withdrawn', () => {
  const gone = { ianseoStatus: 6 }
  // BOB has withdrawn from both starts and still owes 1200 + 800, since only an exemption lifts
  // what is due.
  const entries = [entry(1, 'ANNA', gone), entry(2, 'ANNA'), entry(3, 'BOB', gone), entry(4, 'BOB', gone)]
  const { people } = buildGreffeLedger(bundle(entries))
  expect(people.map(({ key, withdrawn, dueCents }) => [key, withdrawn, dueCents])).toEqual([
    ['ANNA', false, 2000],
    ['BOB', true, 2000],
  ])
})

test.each<[what: string, config: GreffeBundle['config'], cls: string, price: number | undefined]>([
  [
    'the most specific tariff',
    {
      tariffs: [
        { id: '', ranks: [9] },
        { id: '', classes: ['u15*'], ranks: [5] },
      ],
    },
    'U15H',
    5,
  ],
  [
    'any other',
    {
      tariffs: [
        { id: '', ranks: [9] },
        { id: '', classes: ['U15*'], ranks: [5] },
      ],
    },
    'U18H',
    9,
  ],
  [
    'the first of two',
    {
      tariffs: [
        { id: '', ranks: [9] },
        { id: '', ranks: [5] },
      ],
    },
    'U18H',
    9,
  ],
  ['Ianseo’s fee, since a tariff has no price', { tariffs: [{ id: '', ranks: [] }] }, 'S1H', 1500],
  ['the fee in force first', {}, 'S1F', 1500],
  ['nothing', {}, 'U11H', undefined],
])('%s counts with %j for %s', (_, config, cls, price) => {
  // The patterns are held against division and class together: CLS1F fits both, and the first one
  // gives 1500. CLU11H fits neither.
  const accPrices = [
    { divClass: 'CLS%', priceCents: 1500 },
    { divClass: 'CLS1_', priceCents: 1000 },
  ]
  const { people, totals } = buildGreffeLedger(bundle([entry(1, 'A', { cls })], { config, accPrices }))
  // A missing price also counts as 0 cents, so only the flag tells it from a start that is free.
  expect(people[0]!.departures[0]).toMatchObject({ priceCents: price ?? 0, unpriced: price === undefined })
  expect(totals.unpriced).toBe(Number(price === undefined))
})

test.each<[paid: number, pays: number, status: string, balance: number]>([
  [0, 1, 'due', 1200],
  [500, 1, 'partial', 700],
  [1200, 1, 'paid', 0],
  [1500, 1, 'paid', -300],
  [0, 0, 'exempt', 0],
])('who has paid %i of 12 € (pays %i) is %s', (paid, pays, status, balanceCents) => {
  // The cancelled payment is larger than anything due: if it counted, it would show in the status,
  // the balance and the total collected.
  const payments = [payment(paid), payment(9999, { cancelledAt: '2026-05-16T09:00:00Z' })]
  const { people, totals } = buildGreffeLedger(bundle([entry(1, 'ANNA', { pays })], { payments }))
  expect(people[0]).toMatchObject({ status, balanceCents })
  // Who has paid 300 too much has a balance of -300 but adds 0 to what is outstanding, so that it
  // cannot hide what others owe.
  expect(totals).toMatchObject({ collectedCents: paid, outstandingCents: Math.max(0, balanceCents) })
})

test('a club pays for its members in the order of their names, and keeps what is left', () => {
  // The ids run against the order of names, and the accents check that É sorts as E: ANNA, ÉVA,
  // ZOÉ.
  const entries = [entry(1, 'ZOÉ'), entry(2, 'ÉVA'), entry(3, 'ANNA'), entry(4, 'BOB', { clubCode: '', clubName: '' })]
  const before = buildGreffeLedger(bundle(entries, { payments: [payment(1200)] }))
  const members = before.clubs.find(({ code }) => code === 'A')!.people
  // ANNA comes first by name but owes nothing any more, so the money goes to ÉVA.
  const first = [{ person: 'ÉVA', amountCents: 1200 }]
  expect(allocateClubPayment(members, 1200)).toEqual({ allocations: first, unallocatedCents: 0 })
  const { allocations, unallocatedCents } = allocateClubPayment(members, 5000)
  // ÉVA and ZOÉ take 1200 each of the 5000.
  expect(unallocatedCents).toBe(2600)

  const club = payment(5000, { id: 'p00002', payer: { kind: 'club', key: 'A', label: '' }, allocations })
  const after = buildGreffeLedger(bundle(entries, { payments: [payment(1200), club] }))
  // The members owe 3600 and have had 1200 + 2400 paid, so the club's balance is just its credit
  // of 2600, below 0.
  expect(after.clubs.map(({ code, balanceCents, creditCents }) => [code, balanceCents, creditCents])).toEqual([
    ['—', 1200, 0],
    ['A', -2600, 2600],
  ])
  // The ids come in the order of names, ÉVA's before ZOÉ's. ANNA is in neither list, as she had
  // paid in both states.
  expect(ianseoPaymentChanges(before, after)).toEqual({ paid: [2, 1], unpaid: [] })
  expect(ianseoPaymentChanges(after, before)).toEqual({ paid: [], unpaid: [2, 1] })
})

test('who gets his money back has not paid, though his price had risen since', () => {
  const senior = [entry(1, 'ANNA')]
  // With 800 of 1200 she did not count as paid before either, so only the fall of the paid sum
  // from 800 to 0 can take her mark away.
  const before = buildGreffeLedger(bundle(senior, { payments: [payment(800)] }))
  expect(ianseoPaymentChanges(before, buildGreffeLedger(bundle(senior)))).toEqual({ paid: [], unpaid: [1] })
})

test('payments that stand with nobody any more are found', () => {
  // Without allocations the whole 100 is credit, which is what makes a payment of a vanished club
  // a stray one.
  const club = (key: string) => payment(100, { payer: { kind: 'club', key, label: '' }, allocations: [] })
  const payments = [payment(1), payment(2, { cancelledAt: 'x' }), club('A'), club('GONE')]
  const find = (code: string) => strayPayments(buildGreffeLedger(bundle([entry(1, code)], { payments })), payments)
  expect(find('ANNA')).toEqual([payments[3]])
  // The entry under the new code is still in club A, so that club's payment stays in place while
  // ANNA's has lost its person.
  expect(find('CORRECTED')).toEqual([payments[0], payments[3]])
})

// A single digit after the sign means tens of cents: "1 250,5" is 125000 + 50. One sign cannot
// part both thousands and cents, which rules out "1.250.00".
test.each<[typed: string, cents: number | undefined]>([
  ['12,5', 1250],
  ['12', 1200],
  ['12.', 1200],
  [',5', 50],
  [' €12 ', 1200],
  ['12,50 €', 1250],
  ['CHF 12.50', 1250],
  ['1.250,00', 125000],
  ['1,250.00', 125000],
  ['1 250', 125000],
  ['1 250,5', 125050],
  ['1’250.00', 125000],
  ['1.250.000', 125000000],
  ['0', 0],
  // Not to be told, or not an amount.
  ['1.250', undefined],
  ['12,505', undefined],
  ['12 50', undefined],
  ['12€50', undefined],
  ['1.250.00', undefined],
  ['-5', undefined],
  ['', undefined],
  [',', undefined],
  ['free', undefined],
  ['120398765', undefined],
  ['5098B', undefined],
])('%j is read as %j cents', (typed, cents) => {
  // Zero is a valid amount and differs from undefined, so a caller must not test the result for
  // truth alone.
  expect(parseAmount(typed)).toBe(cents)
})
