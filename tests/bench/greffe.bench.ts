/*
 * Times one payment saved at a desk that already holds 1,000 archers with a payment each, against
 * reading the rows of both. The setup writes those payments straight into the table of module
 * parameters, as JSON under keys that begin with `pay.`, and not through the store. Their shape
 * therefore has to follow the store's own whenever that changes.
 */
import { beforeEach, describe } from 'vitest'
import { insertRows } from '../../app/core/db/statements'
import { createGreffeStore, GREFFE_MODULE } from '../../app/core/engine/greffe/greffe.store'
import { newRecordId } from '../../app/core/engine/greffe/money'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

/**
 * What the payments of the setup have in common. Id, amount, payer and allocations are added for
 * each archer.
 */
const PAYMENT = { at: '2026-05-16T08:00:00.000Z', method: 'cash', reference: '', note: '', source: 'greffe' } as const

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('a desk with 1,000 archers and as many payments on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  const store = createGreffeStore(db)
  let codes: string[]

  beforeEach(async () => {
    const competition = createCompetition({ archers: 1000, individualEvents: 40, arrows: 0 })
    // Kept for the timed rounds, which choose their payers by index.
    codes = competition.Entries.map(({ EnCode }) => EnCode)
    await insertCompetition(db, competition)
    await store.saveConfig(1, { config: { tariffs: [{ id: 'all', label: 'Adulte', ranks: [1200, 800] }] } })
    // The same id goes into the key and the value, and the whole 600 cents are allocated to the
    // payer himself.
    const payments = competition.Entries.map(({ EnCode, EnFirstName, EnName }) => {
      const id = newRecordId()
      const label = `${EnFirstName} ${EnName}`
      const payer = { kind: 'person', key: EnCode, label }
      const allocations = [{ person: EnCode, amountCents: 600 }]
      const value = { id, amountCents: 600, ...PAYMENT, payer, allocations }
      return { MpModule: GREFFE_MODULE, MpParameter: `pay.${id}`, MpTournament: 1, MpValue: JSON.stringify(value) }
    })
    await db.transaction(insertRows('ModulesParameters', payments))
  })

  // Moves on with each call, so that nobody pays twice in the timed rounds. After 1,000 calls
  // there would be no code left.
  let next = 0
  benchRatio(
    `A payment saved and answered among 1,000 archers with as many payments on ${name}, against reading their rows`,
    {
      atMost: 4,
      rounds: 31,
      work: () =>
        store.savePayment(1, newRecordId(), {
          payment: { amountCents: 600, payer: { kind: 'person', key: codes[next++] } },
        }),
      // Reads the archers and the payments but parses none of the JSON, so the parsing falls under
      // what the limit of 4 allows.
      async baseline() {
        await db.query(
          `SELECT EnId, EnCode, EnName, EnFirstName, EnDivision, EnClass, EnAgeClass, EnPays, EnStatus, QuSession,
           QuTargetNo, CoCode, CoName
         FROM Entries JOIN Qualifications ON QuId = EnId JOIN Countries ON CoId = EnCountry WHERE EnTournament = 1`,
        )
        await db.query(`SELECT MpParameter, MpValue FROM ModulesParameters WHERE MpModule = '${GREFFE_MODULE}'`)
      },
    },
  )
})
