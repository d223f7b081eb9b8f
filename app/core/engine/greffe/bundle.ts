/*
 * Turns the rows that the desk reads from the database into the one bundle that its ledger and
 * screens use. Entries, sessions and prices come from tables of their own, while settings,
 * persons, payments and invoices are JSON values among the module's parameters, told apart by
 * name. shapeBundle fills gaps and puts payments and invoices in order; withDocuments is a
 * separate step for the default documents.
 */
import { compareCodes } from '../../collections'
import type {
  AccEntriesRow,
  AccPriceRow,
  CountriesRow,
  EntriesRow,
  ModulesParametersRow,
  QualificationsRow,
  SessionRow,
  TournamentRow,
} from '../../db/schema'
import { integer } from '../../numbers'
import { type Fields, isRecord, parseRecord, recordOf } from '../../records'
import {
  type Allocation,
  DEFAULT_DOCUMENTS,
  type DeskConfig,
  type DeskRecord,
  type DeskTournament,
  type Invoice,
  type Payment,
} from './records'

/** Ianseo's marks on an entry. */
export const ACC_OPERATION_ACCREDITATION = 1
export const ACC_OPERATION_PAYMENT = 3

type Nullable<Row> = { [Column in keyof Row]: Row[Column] | null }
type DeskEntryRow = Pick<
  EntriesRow,
  'EnId' | 'EnCode' | 'EnName' | 'EnFirstName' | 'EnDivision' | 'EnClass' | 'EnAgeClass' | 'EnStatus'
> &
  Nullable<Pick<EntriesRow, 'EnPays'>> &
  Nullable<Pick<QualificationsRow, 'QuSession' | 'QuTargetNo'>> &
  Nullable<Pick<CountriesRow, 'CoCode' | 'CoName'>>

/** Everything that the desk knows of a competition, as the tables hold it. */
export interface DeskRows {
  /**
   * GreffeBundle has no such field, so the type checker does not take shaped data for raw rows.
   */
  raw: true
  tournament: Pick<
    TournamentRow,
    'ToId' | 'ToCode' | 'ToName' | 'ToWhere' | 'ToWhenFrom' | 'ToWhenTo' | 'ToCurrency'
  > | null
  entries: DeskEntryRow[]
  sessions: Pick<SessionRow, 'SesOrder' | 'SesName' | 'SesDtStart'>[]
  accPrices: Pick<AccPriceRow, 'APDivClass' | 'APPrice'>[]
  acc: Pick<AccEntriesRow, 'AEId' | 'AEOperation'>[]
  parameters: Pick<ModulesParametersRow, 'MpParameter' | 'MpValue'>[]
}

/**
 * An entry with its gaps filled: a missing text is empty and a missing number 0, except for pays,
 * which becomes 1.
 */
export interface DeskEntry {
  id: number
  /** The licence. */
  code: string
  /**
   * Comes from EnName, while lastName comes from EnFirstName: the columns are named the other way
   * round, so do not pair them by name.
   */
  firstName: string
  lastName: string
  division: string
  cls: string
  ageClass: string
  /** 0 for who is exempt. */
  pays: number
  ianseoStatus: number
  session: number
  targetNo: string
  clubCode: string
  clubName: string
}

export interface DeskSession {
  order: number
  name: string
  /** Empty where no start is set. */
  start: string
}

export interface GreffeBundle {
  tournament: DeskTournament | null
  entries: DeskEntry[]
  sessions: DeskSession[]
  /**
   * Whole cents, so that sums do not gather rounding errors: a price of 12.50 is held as 1250.
   */
  accPrices: { divClass: string; priceCents: number }[]
  /** The entries that bear Ianseo's marks. */
  ianseo: { checkedIn: number[]; paid: number[] }
  config: DeskConfig
  /** By the keys of persons. */
  persons: Record<string, DeskRecord>
  payments: Payment[]
  invoices: Invoice[]
  /** Entries of the online registration service that it knows to be paid because it was told so from here. */
  sent: string[]
}

/**
 * What cannot be read as an integer counts as 0, so no field filled through this is ever null.
 */
const whole = (value: unknown) => integer(value) ?? 0

/** Whose entries belong together: the licence, or the entry itself for who has none. */
export const personKey = ({ id, code }: Pick<DeskEntry, 'id' | 'code'>) => code.trim().toUpperCase() || `#${id}`

/** The parameters whose names begin so, by the rest of their names; those that hold no record are left out. */
function recordsUnder<Value>(parameters: DeskRows['parameters'], prefix: string): [name: string, value: Value][] {
  return parameters.flatMap(({ MpParameter, MpValue }): [string, Value][] => {
    if (!MpParameter.startsWith(prefix)) return []
    try {
      // Throws on text that is not JSON; the catch then drops this one parameter and keeps the
      // others.
      const value = JSON.parse(MpValue)
      return isRecord(value) ? [[MpParameter.slice(prefix.length), value as Value]] : []
    } catch {
      return []
    }
  })
}

/**
 * This and SENT are whole names, looked up exactly; PERSON, PAYMENT and INVOICE are beginnings
 * that a key follows.
 */
export const CONFIG = 'cfg'
/**
 * The dot matters: without it, the names of payments would begin like those of persons.
 */
export const PERSON = 'p.'
export const PAYMENT = 'pay.'
export const INVOICE = 'inv.'
/**
 * Begins with INVOICE as well, so recordsUnder comes across it when it gathers the invoices. It
 * stays out of them only as long as its value is not a record.
 */
export const LAST_INVOICE = 'inv.seq'
export const SENT = 'sent'

/**
 * Unlike in recordsUnder, each row keeps its key here, whatever parseRecord makes of its value.
 */
function personsIn(parameters: DeskRows['parameters']): Record<string, DeskRecord> {
  const rows = parameters.filter(({ MpParameter }) => MpParameter.startsWith(PERSON))
  return Object.fromEntries(rows.map((row) => [row.MpParameter.slice(PERSON.length), parseRecord(row.MpValue)]))
}

/**
 * Undefined where there is no list at all, which withDocuments takes as nothing chosen. An empty
 * list is kept as a choice, and items that are not records are dropped.
 */
const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : undefined)

/** Other programs write here, too: one wrong value must not close the desk. */
export function readConfig(config: Fields): DeskConfig {
  // Spread after the config, these replace its own values even when they are undefined, so a
  // malformed list does not get through.
  const lists = { tariffs: recordsIn(config.tariffs), documents: recordsIn(config.documents) }
  return { ...config, ...lists, organizer: recordOf(config.organizer) } as DeskConfig
}

/**
 * A payment without a payer gets one with an empty key and label, and one without allocations an
 * empty list, so readers need not check for either.
 */
const paymentIn = (payment: Payment): Payment => ({
  ...payment,
  payer: { ...payment.payer, key: String(payment.payer?.key ?? ''), label: String(payment.payer?.label ?? '') },
  allocations: (recordsIn(payment.allocations) ?? []) as unknown as Allocation[],
})

const shapeTournament = ({
  ToId,
  ToCode,
  ToName,
  ToWhere,
  ToWhenFrom,
  ToWhenTo,
  ToCurrency,
}: NonNullable<DeskRows['tournament']>): DeskTournament => ({
  id: ToId,
  code: ToCode,
  name: ToName,
  location: ToWhere,
  startDate: ToWhenFrom,
  endDate: ToWhenTo,
  currency: ToCurrency?.trim() || 'EUR',
})

/** What the ledger and the screens work with. */
export function shapeBundle({ tournament, entries, sessions, accPrices, acc, parameters }: DeskRows): GreffeBundle {
  // A parameter that is not there reads as empty text, which parseRecord then has to deal with.
  const parameter = (name: string) => parameters.find(({ MpParameter }) => MpParameter === name)?.MpValue ?? ''
  // An id comes up once for each matching row, so it may be repeated if an entry has the same mark
  // twice.
  const marked = (operation: number) =>
    acc.filter(({ AEOperation }) => whole(AEOperation) === operation).map(({ AEId }) => whole(AEId))
  // A null EnPays counts as 1, so a missing value exempts nobody. A start on the zero date
  // "0000-00-00" becomes empty, and a price that is no number gives NaN, which ends as 0 cents.
  // Payments are sorted by when they were made and invoices by their number, since the order of
  // the parameters says nothing about either.
  return {
    tournament: tournament && shapeTournament(tournament),
    entries: entries.map((row) => ({
      id: whole(row.EnId),
      code: row.EnCode ?? '',
      firstName: row.EnName ?? '',
      lastName: row.EnFirstName ?? '',
      division: row.EnDivision ?? '',
      cls: row.EnClass ?? '',
      ageClass: row.EnAgeClass ?? '',
      pays: row.EnPays === null ? 1 : whole(row.EnPays),
      ianseoStatus: whole(row.EnStatus),
      session: whole(row.QuSession),
      targetNo: row.QuTargetNo ?? '',
      clubCode: row.CoCode ?? '',
      clubName: row.CoName ?? '',
    })),
    sessions: sessions.map(({ SesOrder, SesName, SesDtStart }) => ({
      order: whole(SesOrder),
      name: SesName ?? '',
      start: SesDtStart?.startsWith('0000-00-00') ? '' : (SesDtStart ?? ''),
    })),
    accPrices: accPrices.map(({ APDivClass, APPrice }) => ({
      divClass: APDivClass,
      priceCents: Math.round(100 * Number(APPrice)) || 0,
    })),
    ianseo: { checkedIn: marked(ACC_OPERATION_ACCREDITATION), paid: marked(ACC_OPERATION_PAYMENT) },
    config: readConfig(parseRecord(parameter(CONFIG))),
    persons: personsIn(parameters),
    payments: recordsUnder<Payment>(parameters, PAYMENT)
      .map(([, payment]) => paymentIn(payment))
      .sort((a, b) => compareCodes(String(a.at), String(b.at))),
    invoices: recordsUnder<Invoice>(parameters, INVOICE)
      .map(([, invoice]) => invoice)
      .sort((a, b) => whole(a.seq) - whole(b.seq)),
    sent: Object.keys(parseRecord(parameter(SENT)) as Fields),
  }
}

/** Puts the documents that come along where nobody has chosen others. */
export const withDocuments = (bundle: GreffeBundle): GreffeBundle =>
  bundle.config.documents
    ? bundle
    : { ...bundle, config: { ...bundle.config, documents: structuredClone([...DEFAULT_DOCUMENTS]) } }
