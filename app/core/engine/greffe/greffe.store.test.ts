/*
 * Runs the desk's store against a real database of each dialect and checks both sides of its work:
 * the ledger that is computed from what is stored, and the marks that end up in Ianseo's own
 * table. Each test starts from two fresh competitions, in the first of which Anna has two entries
 * and prices are set. Several tests send changes at the same time or send the same one twice,
 * since the store has to give one result whatever the order or number of requests.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { updateRows } from '../../db/statements'
import { shapeBundle } from './bundle'
import { createGreffeStore, readDesk } from './greffe.store'
import type { LedgerClub } from './ledger'
import type { DeskConfig, NewPayment } from './records'

/**
 * Ranks price a person's entries in turn: 1200 cents for the first and 800 for the second. Anna
 * has two entries and so owes 2000, the sum on which most amounts below rest.
 */
const TARIFFS: DeskConfig = { tariffs: [{ id: 'all', ranks: [1200, 800] }] }

describe.each(DIALECTS)('the desk on %s', (dialect) => {
  const db = useDatabase(dialect)
  // The address number 7 has no other use than to be found again in AEFromIp.
  const store = createGreffeStore(db, { fromIp: 7 })
  /** The first two archers, of one club. */
  let ids: [number, number]
  // Asks the table itself instead of the store, so that a test sees what was really written.
  // Operation 1 stands for a welcome and 3 for a payment. The order by id lets the result be
  // compared with a plain list.
  const marks = async (operation: number) => {
    const rows = await db.query<{ id: number }>(
      'SELECT AEId AS id FROM AccEntries WHERE AETournament = 1 AND AEOperation = ? ORDER BY AEId',
      [operation],
    )
    return rows.map(({ id }) => id)
  }
  // Reads the desk anew at each call, so it shows the state after the last change; an unknown key
  // gives undefined.
  const person = async (key: string) => (await readDesk(db, 1)).ledger.people.find((one) => one.key === key)
  // `given` is spread last and may therefore replace the method or the payer, too.
  const byAnna = (amountCents: number, given: Partial<NewPayment> = {}): { payment: NewPayment } => ({
    payment: { amountCents, method: 'card', payer: { kind: 'person', key: 'ANNA' }, ...given },
  })

  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 8 }))
    // Its entries serve as the foreign ones that a caller must not reach from competition 1.
    await insertCompetition(db, createCompetition({ tournamentId: 2, archers: 2 }))
    const rows = await db.query<{ EnId: number }>('SELECT EnId FROM Entries WHERE EnTournament = 1 ORDER BY EnId')
    ids = [rows[0]!.EnId, rows[1]!.EnId]
    // The two codes differ in case and in a leading space, yet both lead to the key ANNA. This is
    // what makes two entries one person.
    await db.transaction([
      updateRows('Entries', { EnCode: ' anna' }, { EnId: ids[0] }),
      updateRows('Entries', { EnCode: 'Anna' }, { EnId: ids[1] }),
    ])
    await store.saveConfig(1, { config: TARIFFS })
  })

  test('two who take halves of a fee at once have paid it for Ianseo, too', async () => {
    // Neither 1000 settles the 2000 alone. Were both to read the ledger before either had written,
    // each would still see 1000 owing and no mark would follow; the desk's lock makes the second
    // one see the first.
    await Promise.all([store.savePayment(1, 'half01', byAnna(1000)), store.savePayment(1, 'half02', byAnna(1000))])
    expect([await marks(3), await person('ANNA')]).toMatchObject([ids, { status: 'paid', balanceCents: 0 }])
  })

  test('a payment is booked once, and stays cancelled whatever comes again', async () => {
    const first = await store.savePayment(1, 'pay001', byAnna(2000, { reference: ' 77 ' }))
    expect(first.payment).toMatchObject({ reference: '77', allocations: [{ person: 'ANNA', amountCents: 2000 }] })
    // The 500 is ignored: the id is known, so the answer is the stored payment of 2000.
    expect(await store.savePayment(1, 'pay001', byAnna(500))).toEqual(first)
    const cancelledAt = '2026-05-16T08:00:00Z'
    const cancelled = { ...first.payment, cancelledAt }
    // A cancellation takes over nothing but its time. The changed amount of 1 must not show up in
    // what is stored.
    await store.savePayment(1, 'pay001', { payment: { ...first.payment, amountCents: 1, cancelledAt } })
    expect(await marks(3)).toEqual([])
    // A late copy without `cancelledAt` must not bring the payment back to life.
    expect((await store.savePayment(1, 'pay001', byAnna(2000))).payment).toEqual(cancelled)
    const { payments, config } = (await readDesk(db, 1)).bundle
    expect([payments, config.tariffs]).toEqual([[cancelled], TARIFFS.tariffs])
  })

  test('of two who take the same money, the second one is told', async () => {
    // Read before anybody pays, so the club's balance still contains Anna's 2000.
    const [{ code, balanceCents }] = (await readDesk(db, 1)).ledger.clubs as [LedgerClub]
    const byClub = { payment: { amountCents: balanceCents, payer: { kind: 'club', key: code } } } as const
    // The array awaits one call after the other, so the order is certain. The first payment
    // settles Anna, the second finds nothing left to pay, and the club's sum is 2000 too high by
    // then. The last call repeats the first id and gets its stored answer, without `tooMuch`.
    const taken = [
      await store.savePayment(1, 'anna01', byAnna(2000)),
      await store.savePayment(1, 'anna02', byAnna(2000)),
      await store.savePayment(1, 'club01', byClub),
      await store.savePayment(1, 'anna01', byAnna(2000)),
    ]
    expect(taken.map(({ payment }) => payment.tooMuch)).toEqual([undefined, true, true, undefined])
  })

  test('what is no payment is refused, and leaves nothing', async () => {
    const refused = { status: 400 }
    // Ids are checked before the lock is taken, so these two calls throw at once and need a
    // function around them. The amount is judged only within the lock, hence the rejected promise
    // further down.
    expect(() => store.savePayment(1, 'X', byAnna(1))).toThrow()
    expect(() => store.savePayment(1, 'pay001', byAnna(1, { id: 'pay002' }))).toThrow()
    await expect(store.savePayment(1, 'pay001', byAnna(-1))).rejects.toMatchObject(refused)
    // An amount that counts is enough to be stored; fields of the wrong type fall back, here to
    // the method 'other'.
    const odd = { amountCents: 1, allocations: 'x', payer: 'ANNA', method: [] } as never
    expect((await store.savePayment(1, 'pay001', { payment: odd })).payment).toMatchObject({ method: 'other' })
    await store.saveConfig(1, { config: { tariffs: 'x', documents: [1], organizer: 'y' } as never })
    const { bundle, ledger } = await readDesk(db, 1)
    // The one payment is the odd one, so the three refused calls have left no trace. Prices that
    // cannot be read leave everybody unpriced instead of failing.
    expect([bundle.payments.length, ledger.totals.unpriced]).toEqual([1, ledger.people.length])
  })

  test('a club pays for its members, and the marks follow other prices, too', async () => {
    const { clubs } = (await readDesk(db, 1)).ledger
    const [{ code, balanceCents, people }] = clubs as [(typeof clubs)[number]]
    // The 500 beyond the balance are kept as the club's credit, which makes the balance negative.
    const { payment } = await store.savePayment(1, 'club01', {
      payment: { amountCents: balanceCents + 500, payer: { kind: 'club', key: code } },
    })
    expect(payment).toMatchObject({ payer: { label: clubs[0]!.name }, method: 'other' })
    expect((await readDesk(db, 1)).ledger.clubs[0]).toMatchObject({ balanceCents: -500, creditCents: 500 })
    const paid = people.flatMap(({ entryIds }) => entryIds).sort((a, b) => a - b)
    expect(await marks(3)).toEqual(paid)
    // No payment changes here. The dearer first entry alone reopens everybody, and saveConfig has
    // to take the marks away itself.
    await store.saveConfig(1, { config: { tariffs: [{ id: 'all', ranks: [1300] }] }, was: { config: TARIFFS } })
    expect(await marks(3)).toEqual([])
  })

  test('of a club’s payment that two desks have booked, either can be cancelled', async () => {
    const [{ code, balanceCents, people }] = (await readDesk(db, 1)).ledger.clubs as [LedgerClub]
    const payment = { amountCents: balanceCents, payer: { kind: 'club', key: code } } as const
    const ids = ['club01', 'club02', 'club03']
    // The first payment covers the debt; the other two are credit for the whole sum.
    for (const id of ids) await store.savePayment(1, id, { payment })
    const paid = await marks(3)
    expect(paid).toHaveLength(people.flatMap(({ entryIds }) => entryIds).length)
    const cancel = (id: string) =>
      store.savePayment(1, id, { payment: { ...payment, cancelledAt: '2026-05-16T08:00:00Z' } })
    // With each cancellation, money that was credit takes over the debt, so marks and ledger stay
    // settled. After two of them no credit is left, and cancelling the third reopens the club.
    for (const id of ids.slice(0, 2)) {
      await cancel(id)
      expect([await marks(3), (await readDesk(db, 1)).ledger.clubs[0]!.settled]).toEqual([paid, true])
    }
    expect((await readDesk(db, 1)).ledger.clubs[0]).toMatchObject({ balanceCents: 0, creditCents: 0 })
    await cancel('club03')
    expect([await marks(3), (await readDesk(db, 1)).ledger.clubs[0]!.balanceCents]).toEqual([[], balanceCents])
  })

  test('a club may pay for some of its archers alone', async () => {
    const [{ code, people }] = (await readDesk(db, 1)).ledger.clubs as [LedgerClub]
    const last = people.at(-1)!
    const payer = { kind: 'club', key: code } as const
    // Of the 1500, the archer's one fee takes 1200 and the other 300 are allotted to nobody. The
    // unknown key is passed over without an error.
    const { payment } = await store.savePayment(1, 'club01', {
      payment: { amountCents: 1500, payer, people: [last.key, 'GONE'] },
    })
    expect(payment.allocations).toEqual([{ person: last.key, amountCents: 1200 }])
    expect(await marks(3)).toEqual(last.entryIds)
  })

  test('two volunteers keep each other’s ticks, and the first welcome', async () => {
    // All three start from the same empty state. Each names its own field or document, so none of
    // them overwrites another and none is refused.
    await Promise.all([
      store.savePerson(1, 'ANNA', { record: { documents: { licence: true } }, was: { record: {} } }),
      store.savePerson(1, 'ANNA', { record: { documents: { medical: true } }, was: { record: {} } }),
      store.saveNote(1, 'ANNA', { note: ' Left bow ', was: { note: '' } }),
    ])
    const checkedInAt = '2026-05-16T07:00:00Z'
    await store.savePerson(1, 'ANNA', { record: { checkedInAt }, checkIn: true, was: {} })
    // The second welcome brings no time of its own and must not move the first one.
    await store.savePerson(1, 'ANNA', { checkIn: true, was: {} })
    const documents = { licence: true, medical: true }
    expect(await person('ANNA')).toMatchObject({ documents, note: 'Left bow', checkedIn: true, checkedInAt })
    expect(await marks(1)).toEqual(ids)
    const [row] = await db.query('SELECT AEFromIp FROM AccEntries')
    expect(row).toEqual({ AEFromIp: 7 })

    // This caller still believes that there is no note. The refusal carries the stored one, so
    // that it can be shown.
    const late = store.saveNote(1, 'ANNA', { note: 'Right', was: { note: '' } })
    await expect(late).rejects.toMatchObject({ stored: { note: 'Left bow' } })
    await store.savePerson(1, 'ANNA', { checkIn: false, was: {} })
    expect([await marks(1), (await person('ANNA'))?.checkedIn]).toEqual([[], false])
    // A key without any entry in the competition is refused, and no record is kept for it.
    await expect(store.savePerson(1, 'NOBODY', { checkIn: true, was: {} })).rejects.toMatchObject({ status: 404 })
  })

  test('callers that say what to mark reach no other competition', async () => {
    const [other] = await db.query<{ EnId: number }>('SELECT EnId FROM Entries WHERE EnTournament = 2')
    // One entry of this competition and one of the other: everywhere below, only the first may
    // change.
    const enIds = [ids[0], other!.EnId]
    await store.savePerson(1, 'ANNA', { record: { note: 'x' }, enIds, checkIn: true })
    // One cent settles nobody, but naming `paid` sets the mark without asking the ledger.
    await store.savePayment(1, 'pay001', { ...byAnna(1), paid: enIds })
    await store.setExempt(1, { enIds, exempt: true })
    expect([await marks(1), await marks(3)]).toEqual([[ids[0]], [ids[0]]])
    expect(await db.query('SELECT EnId FROM Entries WHERE EnPays = 0')).toEqual([{ EnId: ids[0] }])
    // By her key both of Anna's entries are exempt; before this it was one of the two.
    await store.setExempt(1, { person: 'ANNA', exempt: true })
    expect((await person('ANNA'))?.status).toBe('exempt')
  })

  test('what was imported, or comes back from here, is never booked again', async () => {
    const online = (id: string, externalId: string) => byAnna(2000, { id, externalId, source: 'inscriptions' }).payment
    await store.rememberSent(1, { externalIds: ['insc:e:2'] })
    // The second shares its external id with the first, and the third was announced by
    // rememberSent, so one of three is booked.
    const payments = [online('imp001', 'insc:e:1'), online('imp002', 'insc:e:1'), online('imp003', 'insc:e:2')]
    expect(await store.importPayments(1, { payments })).toEqual({ imported: 1, skipped: 2 })
    expect(await marks(3)).toEqual(ids)
    await store.savePayment(1, 'imp001', { payment: { ...payments[0]!, cancelledAt: '2026-05-16T08:00:00Z' } })
    // The cancelled payment keeps its external id, so a further import cannot book it again.
    expect(await store.importPayments(1, { payments })).toEqual({ imported: 0, skipped: 3 })
  })

  test('invoices have numbers without a gap, and one each', async () => {
    const invoice = (id: string) => ({ invoice: { id, payer: { kind: 'person' as const, key: 'ANNA' } } })
    await store.savePayment(1, 'pay001', byAnna(2500))
    // The two requests with the id 'a' share one invoice, so three calls use up two numbers.
    const issued = await Promise.all(['a', 'b', 'a'].map((id) => store.issueInvoice(1, invoice(id))))
    expect(new Set(issued.map(({ number }) => number))).toEqual(new Set(['TEST1-0001', 'TEST1-0002']))
    // Of the 2500 that Anna paid, the invoice shows no more than its own total as paid.
    expect(issued[0]).toMatchObject({ totalCents: 2000, paidCents: 2000, lines: [{ rank: 1 }, { rank: 2 }] })
    expect(issued[2]).toEqual(issued[0])
    await store.saveConfig(1, { config: { invoicePrefix: '' }, was: {} })
    expect((await store.issueInvoice(1, invoice('c'))).number).toBe('0003')
    const nobody = { payer: { kind: 'club' as const, key: 'NONE' } }
    // The refusal comes before a number is taken, which the unbroken 1, 2, 3 below confirms.
    await expect(store.issueInvoice(1, { invoice: nobody })).rejects.toMatchObject({ status: 404 })
    expect(shapeBundle(await store.getBundle(1)).invoices.map(({ seq }) => seq)).toEqual([1, 2, 3])
  })
})
