/*
 * Drives the desk from phones through a test server and then looks in the database, once for each
 * dialect. A phone is made by issuing an app token for a person and handing it to the client, so
 * what that person may do decides the answers. Before each test a competition, a role and a price
 * list are set up, and the sums expected below follow from them. Payments and check-ins are judged
 * by the answer and also by the marks left in AccEntries.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { type CompanionApp, createCompanionApp } from '../../../../../tests/support/companion-app'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { type Person, useTeamServer } from '../../../../../tests/support/team'
import { updateRows } from '../../../../core/db/statements'
import { readFeatureRules } from '../../../../core/engine/access/access-rules'
import { createGreffeStore } from '../../../../core/engine/greffe/greffe.store'
import { withAccountTables } from '../../lib/account-tables'
import { createAccountsStore } from '../auth/accounts.store'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createRolesStore } from '../roles/roles.store'

describe.each(DIALECTS)('the desk on a phone, on %s', (dialect) => {
  const db = withAccountTables(useDatabase(dialect))
  const { ask, server } = useTeamServer(db)
  const phoneOf = async (person: Person | 'volunteer') =>
    createCompanionApp(server.apiBaseUrl, (await createAppTokensStore(db).issue(person, '')).token)

  let phone: CompanionApp
  /** Anna shoots in two sessions, for 12 and 8; everybody else owes 12. */
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 3, archers: 8 }))
    // Both entries of ANNA become one person with two departures, the second moved to session 2.
    // BEN shares her club; entry 30_004 has none, and the desk lists that archer under '—'.
    await db.transaction([
      ...[30_001, 30_002].map((EnId) => updateRows('Entries', { EnCode: 'ANNA', EnCountry: 30_001 }, { EnId })),
      updateRows('Entries', { EnCode: 'BEN', EnCountry: 30_001 }, { EnId: 30_003 }),
      updateRows('Entries', { EnCountry: 0 }, { EnId: 30_004 }),
      updateRows('Qualifications', { QuSession: 2 }, { QuId: 30_002 }),
    ])
    await createRolesStore(db).set({ user: 'desk', tournamentId: 3, roles: ['greffe'], by: 'owner' })
    // The first start costs 1200 cents and the second 800, which makes the 2000 that Anna owes in
    // the tests below.
    await createGreffeStore(db).saveConfig(3, { config: { tariffs: [{ id: 'all', ranks: [1200, 800] }] } })
    phone = await phoneOf('desk')
  })

  // Reads the marks straight from the table and takes off 30_000, so [1, 2] stands for entries
  // 30_001 and 30_002, both of Anna.
  const marked = async (operation: number) => {
    const rows = await db.query<{ AEId: number }>(
      'SELECT AEId FROM AccEntries WHERE AETournament = 3 AND AEOperation = ? ORDER BY AEId',
      [operation],
    )
    return rows.map(({ AEId }) => AEId - 30_000)
  }
  const personIn = ({ people }: { people: { key: string }[] }, key = 'ANNA') => people.find((one) => one.key === key)!
  // In lower case, so a payment for her also relies on the match that upper-cases the key.
  const anna = { kind: 'person', key: 'anna' } as const

  test('shows who is there and what is owed, with the marks of Ianseo in step', async () => {
    const desk = await phone.welcome(3, ' anna ')
    expect(desk).toMatchObject({
      tournament: { id: 3, code: 'TEST3', currency: 'EUR' },
      documents: [{ id: 'licence', label: '', required: true }, { id: 'medical' }],
      methods: ['cash', 'card', 'cheque', 'transfer', 'other'],
      can: { checkin: true, payment: true },
    })
    expect(personIn(desk)).toMatchObject({ checkedIn: true, dueCents: 2000, departures: [{ rank: 1 }, { rank: 2 }] })
    expect(personIn(desk)).not.toHaveProperty('payments')
    expect(desk.clubs.find(({ people }: { people: string[] }) => people.includes('ANNA')).people).toContain('BEN')
    expect(await marked(1)).toEqual([1, 2])
    await phone.welcome(3, 'ANNA', false)
    expect(await marked(1)).toEqual([])
    await expect(phone.welcome(3, 'nobody')).rejects.toMatchObject({ code: 'GREFFE_PERSON_NOT_FOUND', status: 404 })
    // Neither character survives the filter on document ids, which leaves an empty id and a
    // refusal.
    await expect(phone.tick(3, 'ANNA', '?!')).rejects.toMatchObject({
      code: 'BAD_REQUEST',
      message: 'Document inconnu.',
    })
  })

  test('phones that tick, welcome and collect at one moment lose nothing of each other', async () => {
    const phones = [phone, await phoneOf('desk'), await phoneOf('desk')] as const
    // The two payments of 1000 make up the 2000 owed, whichever is stored first; had one
    // overwritten the other, a balance of 1000 would remain.
    await Promise.all([
      phones[0].tick(3, 'ANNA', 'licence'),
      phones[1].tick(3, 'ANNA', 'medical'),
      phones[2].welcome(3, 'ANNA'),
      ...phones.slice(1).map((one) => one.pay(3, { payer: anna, amountCents: 1000 })),
    ])
    expect(personIn(await phone.desk(3))).toMatchObject({
      documents: { licence: true, medical: true },
      checkedIn: true,
      balanceCents: 0,
      status: 'paid',
    })
    expect(await marked(3)).toEqual([1, 2])
    // Whoever comes second finds that nothing is owed any more.
    const payer = { kind: 'person', key: 'BEN' } as const
    // No amount is given, so each asks for all that Ben owes: the first takes 1200, the second
    // finds 0 and is refused. Which phone wins is open, hence the sort below.
    const both = await Promise.allSettled(phones.slice(1).map((one) => one.pay(3, { payer })))
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  })

  test('a payment that is sent again counts once, also after it was cancelled', async () => {
    const sent = { clientId: 'phone-1', payer: anna, method: 'card', reference: ' 77 ' }
    const { payment } = await phone.pay(3, sent)
    expect(payment).toMatchObject({ amountCents: 2000, method: 'card', reference: '77', by: 'desk', source: 'pellick' })
    // The stored payment is found by its id before any amount is looked at, so the 5 changes
    // nothing.
    expect((await phone.pay(3, { ...sent, amountCents: 5 })).payment).toEqual(payment)
    const desk = await phone.cancel(3, payment.id)
    expect(desk.payments).toMatchObject([{ id: payment.id, people: ['ANNA'], cancelled: true }])
    expect(await marked(3)).toEqual([])
    // A third sending returns the cancelled payment instead of taking the money anew.
    expect((await phone.pay(3, sent)).payment).toMatchObject({ id: payment.id, cancelledBy: 'desk' })
    await expect(phone.cancel(3, 'abcdef')).rejects.toMatchObject({ code: 'GREFFE_PAYMENT_NOT_FOUND' })
  })

  test('pays for a session, for a group no more than it owes, and leaves a club its credit', async () => {
    // Only the second start counts here, so 800 of her 2000 is paid and 1200 remains.
    expect((await phone.pay(3, { payer: anna, sessions: [2] })).payment).toMatchObject({ amountCents: 800 })
    const group = { kind: 'group', keys: ['ANNA', 'BEN'] } as const
    // Anna's remaining 1200 and Ben's 1200 make 2400; the extra 100 has nobody to go to, and a
    // group holds no credit.
    await expect(phone.pay(3, { payer: group, amountCents: 2500 })).rejects.toMatchObject({
      code: 'GREFFE_AMOUNT_TOO_HIGH',
      dueCents: 2400,
    })
    await expect(phone.pay(3, { payer: { kind: 'group', keys: ['ANNA', 'X'] } })).rejects.toMatchObject({ status: 404 })
    const { payment } = await phone.pay(3, { payer: group })
    expect(payment).toMatchObject({ amountCents: 2400, payer: { key: '', label: '2 archer(s)' } })
    await expect(phone.pay(3, { payer: anna })).rejects.toMatchObject({ code: 'GREFFE_NOTHING_DUE' })

    // One archer, who has no club.
    const { clubs } = await phone.pay(3, { payer: { kind: 'club', key: '—' }, amountCents: 6200 })
    // The archer owes 1200 of the 6200, and the other 5000 stay with the club as credit.
    expect(clubs.find(({ code }: { code: string }) => code === '—')).toMatchObject({ creditCents: 5000 })
    // For a person a given amount may exceed the debt: with 0 owed, paying 100 leaves a balance of
    // -100.
    expect(personIn(await phone.pay(3, { payer: anna, amountCents: 100 }))).toMatchObject({ balanceCents: -100 })
  })

  test('lets each do what the roles permit, and a writer of registrations everything', async () => {
    const { modules } = (await ask('owner', 'GET /roles/settings')).roles?.greffe ?? {}
    // The modules go back as they were read, or with a default if there are none, while the
    // actions are narrowed to the check-in.
    const greffe = { modules: modules ?? { 'marwen.registrations': 1 }, actions: ['greffe.checkin'] }
    await ask('owner', 'PUT /roles/settings', { roles: { greffe } })
    expect((await phone.welcome(3, 'ANNA')).can).toEqual({ checkin: true, payment: false })
    await expect(phone.pay(3, { payer: anna })).rejects.toMatchObject({ code: 'GREFFE_FORBIDDEN', status: 403 })

    // The volunteer is given no role, so the right on registrations decides: refused at 1, both
    // actions at 2.
    const reading = { pattern: '*', featureRules: readFeatureRules('14|marwen|1') }
    await createAccountsStore(db).create('volunteer', {}, [reading])
    const volunteer = await phoneOf('volunteer')
    await expect(volunteer.desk(3)).rejects.toMatchObject({ code: 'GREFFE_FORBIDDEN' })
    await createAccountsStore(db).update('volunteer', { AclUsEnabled: 1 }, [
      { ...reading, featureRules: readFeatureRules('14|marwen|2') },
    ])
    // The token is the one issued before the update, so the new right counts without pairing
    // again.
    expect((await volunteer.desk(3)).can).toEqual({ checkin: true, payment: true })
  })
})
