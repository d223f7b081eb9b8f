/*
 * Reads and changes what the registration desk of a competition knows. Settings, persons,
 * payments, invoices and the ids already sent are JSON values in ModulesParameters, while welcomes
 * and settled fees are also marked in Ianseo's AccEntries and exemptions sit in Entries. Reading
 * goes from raw rows to a bundle and from there to a ledger, which is computed and never stored. A
 * change takes the desk's lock, reads the present state, decides, and writes at the end, so that
 * two desks cannot both act on the same old state.
 */
import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { deleteRows, placeholders, upsertRow } from '../../db/statements'
import { badRequest, notFound } from '../../errors'
import { joinFields, parseRecord } from '../../records'
import { requireSeen } from '../operations/seen'
import {
  ACC_OPERATION_ACCREDITATION,
  ACC_OPERATION_PAYMENT,
  CONFIG,
  type DeskRows,
  type GreffeBundle,
  INVOICE,
  LAST_INVOICE,
  PAYMENT,
  PERSON,
  personKey,
  readConfig,
  SENT,
  shapeBundle,
  withDocuments,
} from './bundle'
import { draftInvoice, invoiceNumber, prefixOf } from './invoices'
import { buildGreffeLedger, type GreffeLedger, ianseoPaymentChanges } from './ledger'
import { completePayment, deskOfPayer, handedInAgain, paidFromCredit, withPayment } from './payments'
import type { DeskConfig, DeskRecord, Invoice, NewInvoice, NewPayment, Payment } from './records'

/**
 * Part of the key of each row that this store keeps in ModulesParameters. Under another name,
 * everything stored so far would no longer be found.
 */
export const GREFFE_MODULE = 'MarwenGreffe'

/** Whoever receives archers waits for nobody but other desks: a ranking takes longer than a payment. */
export const deskLock = (tournamentId: number) => `greffe/${tournamentId}`

/**
 * The left joins keep an entry that has no qualification row or no country; its columns from there
 * are then null. Entries that are no athletes stay out.
 */
const ENTRIES = `
  SELECT EnId, EnCode, EnName, EnFirstName, EnDivision, EnClass, EnAgeClass, EnPays, EnStatus, QuSession, QuTargetNo,
    CoCode, CoName
  FROM Entries LEFT JOIN Qualifications ON QuId = EnId LEFT JOIN Countries ON CoId = EnCountry
  WHERE EnTournament = ? AND EnAthlete = 1 ORDER BY EnId`

/**
 * Names those concerned by `enIds` or by `person`; if both are given, `person` counts. `was` holds
 * what the caller last saw, by entry id.
 */
export interface Exemption {
  enIds?: readonly number[]
  person?: string
  exempt?: boolean
  was?: { exempt?: Readonly<Record<number, boolean>> }
}

/**
 * Sends six queries side by side, each with the tournament id as its only parameter. The rows come
 * back unshaped; getBundle hands them out like that, and readBundle turns them into a bundle.
 */
async function readRows(db: Database, tournamentId: number): Promise<DeskRows> {
  const ask = <Row>(sql: string) => db.query<Row>(sql, [tournamentId])
  // An unknown tournament gives null here and does not stop the other queries.
  const [[tournament = null], entries, sessions, accPrices, acc, parameters] = await Promise.all([
    ask<NonNullable<DeskRows['tournament']>>(
      'SELECT ToId, ToCode, ToName, ToWhere, ToWhenFrom, ToWhenTo, ToCurrency FROM Tournament WHERE ToId = ?',
    ),
    ask<DeskRows['entries'][number]>(ENTRIES),
    ask<DeskRows['sessions'][number]>(
      `SELECT SesOrder, SesName, SesDtStart FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
    ),
    ask<DeskRows['accPrices'][number]>(
      // Of two that fit an archer, the first counts.
      'SELECT APDivClass, APPrice FROM AccPrice WHERE APTournament = ? ORDER BY APId',
    ),
    ask<DeskRows['acc'][number]>(
      `SELECT AEId, AEOperation FROM AccEntries
       WHERE AETournament = ? AND AEOperation IN (${ACC_OPERATION_ACCREDITATION}, ${ACC_OPERATION_PAYMENT})`,
    ),
    ask<DeskRows['parameters'][number]>(
      `SELECT MpParameter, MpValue FROM ModulesParameters
       WHERE MpModule = '${GREFFE_MODULE}' AND MpTournament = ? ORDER BY MpParameter`,
    ),
  ])
  return { raw: true, tournament, entries, sessions, accPrices, acc, parameters }
}

/**
 * The ledger fits only the bundle that it was built from. Whoever changes a bundle has to build
 * another.
 */
const withLedger = (bundle: GreffeBundle) => ({ bundle, ledger: buildGreffeLedger(bundle) })

/**
 * Stops short of the ledger, since savePayment first picks the payer's part of the bundle.
 */
const readBundle = async (db: Database, tournamentId: number) =>
  withDocuments(shapeBundle(await readRows(db, tournamentId)))

/** The desk of a competition with its ledger. Within `exclusive` and the desk's lock, nobody changes it meanwhile. */
export const readDesk = async (db: Database, tournamentId: number) => withLedger(await readBundle(db, tournamentId))

/** A parameter's name holds 30 characters. */
const isPersonKey = (key: string) => key !== '' && new TextEncoder().encode(key).length <= 28
/**
 * The id becomes part of a parameter's name, hence the narrow alphabet and the limit: 'pay001'
 * passes, 'X' is too short.
 */
const isPaymentId = (id: unknown): id is string => typeof id === 'string' && /^[0-9a-z]{6,24}$/.test(id)

const unknownPerson = () => notFound('greffe.errors.unknownPerson')

/** The entries of the competition among those named; without any named, those of the person. */
async function entriesOf(db: Database, tournamentId: number, key?: string, enIds?: readonly number[]) {
  // Fetches all athletes of the competition, because a person's key is computed from the code and
  // cannot be compared in the query.
  const entries = await db.query<{ id: number; code: string; pays: number }>(
    'SELECT EnId AS id, EnCode AS code, EnPays AS pays FROM Entries WHERE EnTournament = ? AND EnAthlete = 1',
    [tournamentId],
  )
  // Ids from another competition are not among the rows read and so drop out without an error.
  const own = entries.filter((entry) => (enIds ? enIds.includes(entry.id) : personKey(entry) === key))
  // Only a key must lead to somebody. A list of ids may well end up empty.
  if (!own.length && !enIds) throw unknownPerson()
  return own
}

/** Whether those whom an exemption names need not pay, by the ids of their entries. */
export async function exemptOf(db: Database, tournamentId: number, { person, enIds = [] }: Exemption) {
  const entries = await entriesOf(db, tournamentId, person, person ? undefined : enIds)
  // EnPays says who pays, so it is turned round: an entry 12 with EnPays 0 becomes { 12: true }.
  return Object.fromEntries(entries.map(({ id, pays }) => [id, !pays]))
}

interface PersonChange {
  /**
   * Without `was` it replaces the stored record, so a field that it leaves out is lost, the note
   * included.
   */
  record?: DeskRecord
  /** Left out, they are the person's entries. */
  enIds?: readonly number[]
  /** Whether Ianseo marks the entries as welcomed; left out, its marks stay. */
  checkIn?: boolean
  was?: { record?: DeskRecord }
}

/** What the registration desk stores; Ianseo's own marks follow. `fromIp` is the number of the address that asks. */
export function createGreffeStore(db: Database, { fromIp = 0 }: { fromIp?: number } = {}) {
  // Each change goes through here, so those of one competition run one after the other while other
  // competitions go on. The `db` passed to `work` hides the outer one; reads and writes inside
  // have to use it to belong to the exclusive run.
  const alone = <Answer>(tournamentId: number, work: (db: Database) => Promise<Answer>) =>
    db.exclusive(work, deskLock(tournamentId))

  const keyOf = (tournamentId: number, MpParameter: string) => ({
    MpModule: GREFFE_MODULE,
    MpParameter,
    MpTournament: tournamentId,
  })

  // Only builds the statement, so that a caller can run several in one transaction. The three key
  // columns make a second write under the same name replace the first.
  const write = (tournamentId: number, parameter: string, value: object | number): Statement =>
    upsertRow(db.dialect, 'ModulesParameters', { ...keyOf(tournamentId, parameter), MpValue: JSON.stringify(value) }, [
      'MpModule',
      'MpParameter',
      'MpTournament',
    ])

  // Gives the text as it is stored, unparsed, and never undefined, so callers need not check for a
  // missing row.
  async function read(db: Database, tournamentId: number, parameter: string): Promise<string> {
    const [row] = await db.query<{ MpValue: string }>(
      `SELECT MpValue FROM ModulesParameters WHERE MpModule = '${GREFFE_MODULE}' AND MpTournament = ? AND MpParameter = ?`,
      [tournamentId, parameter],
    )
    return row?.MpValue ?? ''
  }

  // One statement for each entry. The key of entry, operation and tournament keeps an entry that
  // is marked again at a single row.
  const mark = (AETournament: number, AEOperation: number, ids: readonly number[]): Statement[] =>
    ids.map((AEId) =>
      upsertRow(
        db.dialect,
        'AccEntries',
        { AEId, AEOperation, AETournament, AEWhen: localSqlDateTime(), AEFromIp: fromIp, AERapp: 0 },
        ['AEId', 'AEOperation', 'AETournament'],
      ),
    )

  // Taking away a mark that is not there changes nothing, so callers need not look first.
  const unmark = (AETournament: number, AEOperation: number, ids: readonly number[]) =>
    ids.map((AEId) => deleteRows('AccEntries', { AEId, AEOperation, AETournament }))

  /** Writes payments, with the marks of whom they settle or reopen unless the caller names these. */
  function paymentStatements(
    tournamentId: number,
    { bundle, ledger }: { bundle: GreffeBundle; ledger: GreffeLedger },
    added: readonly Payment[],
    { paid, unpaid }: { paid?: readonly number[]; unpaid?: readonly number[] },
    entries = bundle.entries,
  ): Statement[] {
    // The state as it will be once `added` is stored; the bundle itself is left alone.
    const after = { ...bundle, payments: added.reduce(withPayment, bundle.payments) }
    // Comparing the two ledgers shows whose fee is settled or open again. If the caller names
    // either list, nothing is compared and the other list stays empty.
    const changes = paid || unpaid ? { paid: [], unpaid: [] } : ianseoPaymentChanges(ledger, buildGreffeLedger(after))
    const own = new Set(entries.map(({ id }) => id))
    // Drops repeated ids and those of other competitions, whoever named them. savePayment passes
    // the entries of the whole competition, as its desk was cut to the payer.
    const inside = (ids: readonly number[]) => [...new Set(ids)].filter((id) => own.has(id))
    return [
      ...added.map((payment) => write(tournamentId, PAYMENT + payment.id, payment)),
      ...mark(tournamentId, ACC_OPERATION_PAYMENT, inside(paid ?? changes.paid)),
      ...unmark(tournamentId, ACC_OPERATION_PAYMENT, inside(unpaid ?? changes.unpaid)),
    ]
  }

  const changePerson = (
    tournamentId: number,
    key: string,
    change: (stored: DeskRecord) => DeskRecord,
    { enIds, checkIn }: Pick<PersonChange, 'enIds' | 'checkIn'> = {},
  ) => {
    // Thrown before the lock is asked for, and directly, not as a rejected promise.
    if (!isPersonKey(key)) throw badRequest('Invalid person key')
    return alone(tournamentId, async (db) => {
      // Looked up even when no mark changes, so that a note for an unknown key is refused as well.
      // With `enIds` given, the key is not checked against the entries.
      const entries = (await entriesOf(db, tournamentId, key, enIds)).map(({ id }) => id)
      // Read within the lock, so `change` starts from what the previous desk has written.
      const next = change(parseRecord(await read(db, tournamentId, PERSON + key)))
      // An absent `checkIn` would pick `unmark`, too; the test for undefined below keeps it from
      // being used.
      const setMark = checkIn ? mark : unmark
      await db.transaction([
        write(tournamentId, PERSON + key, next),
        ...(checkIn === undefined ? [] : setMark(tournamentId, ACC_OPERATION_ACCREDITATION, entries)),
      ])
      return { ok: true }
    })
  }

  return {
    // The rows stay raw; shapeBundle makes a bundle of them on the reader's side.
    getBundle: (tournamentId: number): Promise<DeskRows> => db.exclusive((db) => readRows(db, tournamentId)),

    /** With `was`, only the fields that are named change. */
    saveConfig: (tournamentId: number, { config = {}, was }: { config?: DeskConfig; was?: { config?: DeskConfig } }) =>
      alone(tournamentId, async (db) => {
        // This ledger still has the old prices and is what `after` is compared with.
        const { bundle, ledger } = await readDesk(db, tournamentId)
        const stored = parseRecord(await read(db, tournamentId, CONFIG))
        // Comes before anything is written, so a caller with an outdated view leaves no trace.
        if (was) requireSeen({ config: stored }, { config, was })
        const next = was ? joinFields(stored, { ...config }) : { ...config }
        // Other prices settle some people, and reopen others.
        const after = buildGreffeLedger({ ...bundle, config: readConfig(next) })
        // If the first entry rises from 1200 to 1300, somebody who paid 1200 is no longer settled
        // and loses the mark in the same transaction as the price change.
        const { paid, unpaid } = ianseoPaymentChanges(ledger, after)
        await db.transaction([
          write(tournamentId, CONFIG, next),
          ...mark(tournamentId, ACC_OPERATION_PAYMENT, paid),
          ...unmark(tournamentId, ACC_OPERATION_PAYMENT, unpaid),
        ])
        return { ok: true }
      }),

    /** With `was`, only the fields that are named change, and each document counts as one. */
    savePerson: (tournamentId: number, key: string, { record = {}, enIds, checkIn, was }: PersonChange) =>
      changePerson(
        tournamentId,
        key,
        (stored) => {
          // Has to see `stored` before the fields are joined; afterwards a difference could no
          // longer be told.
          if (was) requireSeen({ record: stored }, { record, was })
          const next: DeskRecord = was ? joinFields({ ...stored }, { ...record }) : { ...record }
          // Of two who welcome somebody, the first one counts.
          if (checkIn) next.checkedInAt = stored.checkedInAt || record.checkedInAt || new Date().toISOString()
          // Compared with false on purpose: with `checkIn` left out, the time stays as it was
          // joined above.
          if (checkIn === false) next.checkedInAt = ''
          return next
        },
        { enIds, checkIn },
      ),

    /** Apart from the other fields, since what is said of people must not wait in a browser's storage. */
    saveNote: (tournamentId: number, key: string, { note = '', was }: { note?: string; was?: { note?: string } }) =>
      changePerson(tournamentId, key, (stored) => {
        // Trimmed before the comparison, so that spaces at the ends do not count as a change.
        requireSeen(stored, { note: note.trim(), was })
        // The other fields of the person, such as documents and the welcome, are carried over.
        return { ...stored, note: note.trim() }
      }),

    /** Whether the entries, or those of a person, are exempt from paying. */
    setExempt: (tournamentId: number, { exempt = false, was, ...whom }: Exemption) =>
      alone(tournamentId, async (db) => {
        const stored = await exemptOf(db, tournamentId, whom)
        // Object keys are strings, and the query needs numbers.
        const ids = Object.keys(stored).map(Number)
        // Gives each entry the same wished value, so that it can be compared one by one with what
        // the caller saw.
        requireSeen({ exempt: stored }, { exempt: Object.fromEntries(ids.map((id) => [id, exempt])), was })
        // Exempt is stored as 0 and paying as 1. The query names no tournament, because the ids
        // come from entries of this one alone.
        await db.execute(`UPDATE Entries SET EnPays = ? WHERE EnId IN (${placeholders(ids)})`, [exempt ? 0 : 1, ...ids])
        return { ok: true }
      }),

    /** Records a payment, or cancels one. Whatever else comes under the id of a stored one changes nothing. */
    savePayment: (
      tournamentId: number,
      id: string,
      change: { payment: NewPayment; paid?: readonly number[]; unpaid?: readonly number[] },
    ) => {
      const { payment: given } = change
      // An id within the payment may be left out, but must not differ from the one in the path.
      // This, too, throws before the lock.
      if (!isPaymentId(id) || (given.id ?? id) !== id) throw badRequest('greffe.errors.invalidPayment')
      return alone(tournamentId, async (db) => {
        const bundle = await readBundle(db, tournamentId)
        const stored = bundle.payments.find((payment) => payment.id === id)
        // For a stored payment its own payer decides, whatever payer the repeated request names.
        const desk = withLedger(deskOfPayer(bundle, stored ?? given))
        // A new id is completed from the ledger. For a known one, the stored payment comes back as
        // the same object unless it is being cancelled.
        const payment = stored ? handedInAgain(stored, given) : completePayment(id, given, desk.ledger)
        // Compares the objects, not their contents: the same object means that there is nothing to
        // write.
        if (payment !== stored) {
          // Cancelling reopens debts that other payments may have credit for. Those payments
          // change as well and are written along, so the marks do not drop while the money is
          // still there.
          const changed = [payment, ...(stored ? paidFromCredit(desk.bundle, payment) : [])]
          await db.transaction(paymentStatements(tournamentId, desk, changed, change, bundle.entries))
        }
        // The caller gets the payment as stored, which may differ from what was sent.
        return { ok: true, payment }
      })
    },

    /** Records payments of the online registration service, each of them once. */
    importPayments: (
      tournamentId: number,
      { payments, paid }: { payments: readonly NewPayment[]; paid?: readonly number[] },
    ) =>
      alone(tournamentId, async (db) => {
        const desk = await readDesk(db, tournamentId)
        // Cancelled payments count as known, too. Payments without an external id put undefined
        // into the set, so the loop tests for a missing id on its own.
        const known = new Set([...desk.bundle.sent, ...desk.bundle.payments.map(({ externalId }) => externalId)])
        const added: Payment[] = []
        for (const payment of payments) {
          const { id, externalId } = payment
          // Skips a payment that is unusable or known instead of failing the whole import. Written
          // as `!(… > 0)`, the last test also catches an amount that is missing or NaN.
          if (!isPaymentId(id) || !externalId || known.has(externalId) || !(payment.amountCents > 0)) continue
          // Catches a second payment with the same external id within one import.
          known.add(externalId)
          added.push(completePayment(id, payment, desk.ledger))
        }
        // One transaction for all of them, so an import that fails can be repeated as a whole.
        await db.transaction(paymentStatements(tournamentId, desk, added, { paid }))
        return { imported: added.length, skipped: payments.length - added.length }
      }),

    /** Remembers what the online registration service will soon tell as paid, since it hears so from here. */
    rememberSent: (tournamentId: number, { externalIds }: { externalIds: readonly string[] }) =>
      alone(tournamentId, async (db) => {
        const sent = parseRecord(await read(db, tournamentId, SENT))
        // The ids serve as keys with a 1 behind them, so remembering one twice changes nothing.
        const added = Object.fromEntries(externalIds.map((id) => [id, 1]))
        await db.transaction([write(tournamentId, SENT, { ...sent, ...added })])
        return { ok: true }
      }),

    /** Numbers an invoice and keeps it for good. */
    issueInvoice: (tournamentId: number, { invoice: given }: { invoice: NewInvoice }) =>
      alone(tournamentId, async (db): Promise<Invoice> => {
        const { bundle, ledger } = await readDesk(db, tournamentId)
        // The first `id &&` matters: without it, an invoice stored without an id would match a
        // request that has none.
        const issued = bundle.invoices.find(({ id }) => id && id === given.id)
        // A repeated request gets the same invoice and uses up no number.
        if (issued) return issued
        const draft = draftInvoice(bundle, ledger, given)
        // Refused before the sequence is touched, so it leaves no gap.
        if (!draft) throw unknownPerson()
        // The first invoice of a competition finds nothing stored and gets 1.
        const seq = (Number(await read(db, tournamentId, LAST_INVOICE)) || 0) + 1
        // With the prefix TEST1, the sequence 1 becomes TEST1-0001.
        const number = invoiceNumber(prefixOf(bundle.config, bundle.tournament?.code), seq)
        const invoice = { ...draft, seq, number, issuedAt: given.issuedAt ?? new Date().toISOString() }
        // Number and invoice are stored together: if only one were, a number would be missing or
        // given twice.
        await db.transaction([write(tournamentId, LAST_INVOICE, seq), write(tournamentId, INVOICE + seq, invoice)])
        return invoice
      }),
  }
}
/**
 * Follows from the methods above, so a changed signature reaches the declared operations through
 * the type.
 */
export type GreffeStore = ReturnType<typeof createGreffeStore>
