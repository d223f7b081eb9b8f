// What the registration desk keeps beside Ianseo's own marks. Amounts are whole cents, times are ISO 8601 in UTC.

export const PAYMENT_METHODS = ['cash', 'card', 'cheque', 'transfer', 'other'] as const
export type PaymentMethod = (typeof PAYMENT_METHODS)[number]

export interface Tariff {
  id: string
  label?: string
  /** Upper-case codes, `U15*` for all that begin so; none stands for any. */
  divisions?: string[]
  classes?: string[]
  ageClasses?: string[]
  /** The price of somebody's first départ, of the second, and so on; the last one holds for all further ones. */
  ranks?: number[]
}

/** Something that is looked at when an archer arrives. */
export interface DeskDocument {
  id: string
  /** Empty for those that come along, which each language names. */
  label: string
  required: boolean
}

export const DEFAULT_DOCUMENTS: readonly DeskDocument[] = [
  { id: 'licence', label: '', required: true },
  { id: 'medical', label: '', required: false },
]

/** Who issues receipts and invoices. */
export interface Organizer {
  name?: string
  /** In lines. */
  address?: string
  /** Under which it is registered. */
  legalId?: string
  /** What the law wants at the foot. */
  mention?: string
}

export interface DeskConfig {
  tariffs?: Tariff[]
  documents?: DeskDocument[]
  /** Nobody is welcomed whose required documents are not ticked. */
  requireDocuments?: boolean
  organizer?: Organizer
  /** Stands before the numbers of invoices. */
  invoicePrefix?: string
}

/** What the desk has seen of a person. */
export interface DeskRecord {
  /** Empty once the welcome was taken back. */
  checkedInAt?: string
  documents?: Record<string, boolean>
  note?: string
}

/** How much of a payment is for whom. */
export interface Allocation {
  /** The key of a person. */
  person: string
  amountCents: number
}

interface Payer {
  kind: 'person' | 'club' | 'group'
  /** Of a person or the code of a club; a group has none. */
  key: string
  /** As it is shown and printed. */
  label: string
}

export interface Payment {
  id: string
  at: string
  amountCents: number
  method: PaymentMethod
  reference: string
  note: string
  payer: Payer
  /** What a club's payment leaves over is its credit. */
  allocations: Allocation[]
  /** Taken at the desk, on the online registration service, or with the companion app. */
  source: 'greffe' | 'inscriptions' | 'pellick'
  /** What it is on the online registration service. No two payments share one. */
  externalId?: string
  /** The shooting sessions that it was taken for. */
  sessions?: number[]
  /** The login of who took it. */
  by?: string
  /** More than was left to pay once it got here, such as after a payment at another desk. */
  tooMuch?: true
  /** It stays, and counts for nothing. */
  cancelledAt?: string
  cancelledBy?: string
}

/** A payment as it is handed in: the store works out what is missing. */
export type NewPayment = Pick<Payment, 'amountCents'> &
  Partial<Omit<Payment, 'payer'>> & {
    payer?: Partial<Payer>
    /** The keys of those for whom a club pays, where others of its archers pay for themselves. */
    people?: string[]
  }

export interface InvoiceLine {
  person: string
  code: string
  rank: number
  session: number
  sessionLabel: string
  category: string
  tariff: string
  amountCents: number
}

interface InvoicePayer {
  kind: 'person' | 'club'
  key: string
  name: string
  address: string
}

/** What was issued stays as it was that day. */
export interface Invoice {
  /** Of the form that asked for it: asked for again, it is the same invoice. */
  id?: string
  seq: number
  number: string
  issuedAt: string
  payer: InvoicePayer
  lines: InvoiceLine[]
  totalCents: number
  paidCents: number
  organizer: Organizer
  tournament: DeskTournament | null
}

export type NewInvoice = Partial<Omit<Invoice, 'payer'>> & { payer?: Partial<InvoicePayer> }

export interface DeskTournament {
  id: number
  code: string
  name: string
  location: string
  startDate: string
  endDate: string
  /** Such as "EUR". */
  currency: string
}
