/*
 * Runs the payment sync against a SQLite test database and an in-memory online service. The
 * service marks entries as paid when told to, so a later sync reads back what an earlier one
 * pushed. The first test turns on that loop: money taken at the desk must not return as a new
 * online payment. A table of cases then checks how online prices become tariffs, without database
 * or service.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { createGreffeStore, readDesk } from '../../core/engine/greffe/greffe.store'
import {
  type OnlineEntryPayment,
  type PushedPayment,
  tariffsFromInscriptions,
} from '../../core/engine/greffe/online-payments'
import { syncPayments } from './online-sync'

const db = useDatabase('sqlite')
const greffe = createGreffeStore(db)

/** The service as archers and their clubs pay there: what it is told from here counts as paid there, too. */
function onlineService(entries: OnlineEntryPayment[]) {
  const clubPayments = [{ id: 'g1', amountCents: 3000, method: 'transfer', clubName: 'Archers' }]
  const pushed: PushedPayment[] = []
  return {
    entries,
    pushed,
    getStoredSyncCode: async () => 'code',
    // The clone gives the sync a snapshot. Without it, marking an entry as paid would also change
    // an answer already fetched.
    fetchCompetition: async () =>
      structuredClone({ competition: { priceCents: 1000 }, entries: { items: entries }, payments: { clubPayments } }),
    async pushPayments(_code: string, payments: readonly PushedPayment[]) {
      pushed.push(...payments)
      // Entries already paid are left out, so a repeated push answers 0 although it still lands in
      // `pushed`.
      const marked = entries.filter(
        ({ fftaLicence, paymentStatus }) =>
          paymentStatus !== 'paid' && payments.some((payment) => payment.fftaLicence === fftaLicence),
      )
      for (const entry of marked) Object.assign(entry, { paymentStatus: 'paid', paidAmountCents: 1000 })
      return { updated: marked.length }
    },
  }
}

let codes: string[]
beforeEach(async () => {
  const competition = createCompetition({ archers: 6 })
  // An online entry finds its archer through this code, which the test entries carry as
  // `fftaLicence`.
  codes = competition.Entries.map(({ EnCode }) => EnCode)
  await insertCompetition(db, competition)
})

test('payments here and there are counted once, however often both are brought together', async () => {
  const entry = (index: number, payment: OnlineEntryPayment = {}) => ({
    id: index,
    fftaLicence: codes[index],
    paymentStatus: 'pending',
    priceCents: 1000,
    ...payment,
  })
  const paid = { paymentStatus: 'paid', paidAmountCents: 1000, paymentMethod: 'card' }
  const service = onlineService([
    entry(0, paid),
    entry(1),
    entry(2, { ...paid, paymentGroupId: 'g1' }),
    // Marked from here, and no part of what the club has paid.
    entry(3, { paymentGroupId: 'g1' }),
    { id: 9, fftaLicence: 'ELSEWHERE', ...paid },
  ])
  const collect = (index: number, id: string) =>
    greffe.savePayment(1, id, { payment: { amountCents: 1000, payer: { kind: 'person', key: codes[index] } } })
  const sync = () => syncPayments({ greffe, inscriptionsSync: service }, 1)
  const collected = async () => (await readDesk(db, 1)).ledger.totals.collectedCents

  await collect(1, 'desk01')
  // Entry 0 brings 1000 by card and the group brings one transfer of 3000, to which entry 2 adds
  // nothing. With 1000 from the desk that makes 5000.
  expect(await sync()).toMatchObject({ imported: 2, skipped: 0, unmatched: 1, sent: 1 })
  expect(await collected()).toBe(1000 + 1000 + 3000)

  await collect(3, 'desk03')
  // The first push left entry 1 paid over there, and now it has a date as well. Still, only desk03
  // may raise the total, from 5000 to 6000.
  Object.assign(service.entries[1]!, { paidAt: '2026-05-16T08:00:00Z' })
  expect(await sync()).toMatchObject({ imported: 0, skipped: 3, sent: 1 })
  expect(await sync()).toMatchObject({ imported: 0, sent: 0 })
  expect(await collected()).toBe(6000)
  expect(service.pushed.map(({ fftaLicence, amountCents }) => [fftaLicence, amountCents])).toEqual([
    [codes[1], 1000],
    [codes[3], 1000],
  ])
})

// Category prices come before the general one, in capitals with a trailing `*`. A price of 0 is
// kept, while one unreadable row or a fraction of a cent discards the whole list.
test.each([
  [{ priceCents: 1200 }, [['', 1200]]],
  [
    { priceCents: 1200, categoryPrices: [{ category: 's1', priceCents: 900 }] },
    [
      ['S1*', 900],
      ['', 1200],
    ],
  ],
  [{ categoryPrices: [{ category: 'U11', priceCents: 0 }] }, [['U11*', 0]]],
  [{ priceCents: 1200, categoryPrices: [{ code: 'S1', price: 9 }] }, undefined],
  [{ priceCents: 12.5 }, undefined],
])('the prices %j become the tariffs %j', (prices, tariffs) => {
  const read = tariffsFromInscriptions(prices as object)
  expect(read?.map(({ classes = [''], ranks }) => [classes[0], ranks![0]])).toEqual(tariffs)
})
