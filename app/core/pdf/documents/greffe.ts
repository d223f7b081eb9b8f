/*
 * Lays out an invoice or a receipt as a one-column A4 paper: organiser and title, competition,
 * payer, lines, summary and closing notes. buildGreffeDocument is the way in; factsOf reduces both
 * kinds of record to the same title, number, date and summary, so the layout hardly needs to know
 * which one it has. Amounts stay whole cents until writeMoney turns them into text. Optional texts
 * are trimmed, and those left empty drop out or give way to a fallback.
 */
import { dayOf, localDay } from '../../days'
import type { Translate } from '../../i18n/i18n'
import { type Block, type Cell, type DocumentDescription, documentInfo } from '../description'

const DETAIL = { fontSize: 9, color: '#444455' }
const NOTE = { fontSize: 9, color: '#555566' }

/** What French associations write that charge no value added tax. */
const EXEMPTION = 'TVA non applicable, art. 261-7-1° b du CGI'

/** Amounts are whole cents. */
interface GreffeLine {
  person: string
  amountCents: number
  /** Of the person's starts, from 1 on. */
  rank?: number
  sessionLabel?: string
  category?: string
  tariff?: string
}

interface Payer {
  name?: string
  /** For who has no name. */
  label?: string
  /** In lines. */
  address?: string
}

export interface Invoice {
  number: string
  issuedAt: string
  payer: Payer
  lines?: readonly GreffeLine[]
  /**
   * Printed as given, like paidCents: nothing here adds up the lines, so the caller has to keep
   * them in agreement.
   */
  totalCents: number
  paidCents: number
}

export interface Receipt {
  /**
   * May be a day or a full moment; writeDate takes both.
   */
  at: string
  payer: Payer
  lines?: readonly GreffeLine[]
  amountCents: number
  methodLabel: string
  reference?: string
}

interface Organizer {
  name?: string
  address?: string
  /** Under which it is registered. */
  legalId?: string
  mention?: string
}

interface GreffeTournament {
  name?: string
  location?: string
  startDate?: string
  endDate?: string
}

/**
 * Made anew for each document, since the texts depend on the translator passed in.
 */
const greffeLabels = (t: Translate) => ({
  invoiceTitle: t('greffe.pdf.invoice', 'Invoice'),
  receiptTitle: t('greffe.pdf.receipt', 'Receipt'),
  number: t('greffe.pdf.number', 'No.'),
  date: t('greffe.pdf.date', 'Date'),
  payer: t('greffe.pdf.payer', 'Payer'),
  description: t('greffe.pdf.description', 'Description'),
  amount: t('greffe.pdf.amount', 'Amount'),
  total: t('greffe.pdf.total', 'Total'),
  paid: t('greffe.pdf.paid', 'Paid'),
  remaining: t('greffe.pdf.remaining', 'Left to pay'),
  method: t('greffe.pdf.method', 'Method'),
  reference: t('greffe.pdf.reference', 'Reference'),
  thanks: t('greffe.pdf.thanks', 'Thank you and good shooting!'),
  /** Which of a person's starts a line is for. */
  rank: (n: number) => (n === 1 ? t('greffe.rank.first', '1st départ') : t('greffe.rank.nth', { n }, 'départ no. {n}')),
})
type Labels = ReturnType<typeof greffeLabels>

/**
 * Empty parts are removed before joining, so no separator is left hanging: a place without dates
 * gives the place alone.
 */
const joined = (texts: (string | undefined)[], sign: string) =>
  texts
    .map((text) => text?.trim())
    .filter(Boolean)
    .join(sign)
/**
 * Blank lines are dropped and a missing text gives an empty list, which adds nothing to a stack.
 */
const linesIn = (text = '') =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

function writeMoney(cents: number, currency: string) {
  try {
    // Intl throws a RangeError for a currency code that is not well formed. 123456 with EUR gives
    // "1 234,56 €".
    return new Intl.NumberFormat('fr-FR', { style: 'currency', currency }).format(cents / 100)
  } catch {
    // Keeps the document printable with such a code: 1250 cents become "12.50" followed by the
    // code as it was given.
    return `${(cents / 100).toFixed(2)} ${currency}`
  }
}

/** A moment is written as the day on which it fell here. */
function writeDate(stored = ''): string {
  // A plain day such as "2026-05-16" has ten characters and must not pass through Date, which
  // reads it as midnight UTC and could shift it to the day before in local time. Longer texts are
  // taken as moments.
  const moment = stored.length > 10 ? new Date(stored) : undefined
  // A long text that Date cannot read still gets a second chance through dayOf.
  const day = moment && !Number.isNaN(moment.getTime()) ? localDay(moment) : dayOf(stored)
  // "2026-05-16" is split, reversed and joined to "16/05/2026"; where no day is found the result
  // is empty.
  return day?.split('-').reverse().join('/') ?? ''
}

/**
 * The set compares written dates, so a competition of one day shows its date once, and a missing
 * end leaves no dash.
 */
function datesOf({ startDate, endDate }: GreffeTournament) {
  return [...new Set([writeDate(startDate), writeDate(endDate)])].filter(Boolean).join(' – ')
}

const small = (text: string): Block => ({ text, fontSize: 9 })

/**
 * Each line becomes a row with the name above and its details in smaller type below. A rank that
 * is missing or 0 is left out of the details.
 */
const linesTable = (lines: readonly GreffeLine[], labels: Labels, currency: string): Block => ({
  table: {
    headerRows: 1,
    widths: ['*', 90],
    body: [
      [
        { text: labels.description, bold: true },
        { text: labels.amount, bold: true, alignment: 'right' },
      ],
      ...lines.map(({ person, amountCents, rank, sessionLabel, category, tariff }): Cell[] => [
        {
          stack: [
            { text: person.trim(), bold: true },
            { text: joined([rank ? labels.rank(rank) : '', sessionLabel, category, tariff], ' · '), ...DETAIL },
          ],
        },
        { text: writeMoney(amountCents, currency), alignment: 'right' },
      ]),
    ],
  },
  rules: {
    lines: { header: 0.5, rows: 0.5, bottom: 0.5 },
    lineColor: '#cccccc',
    headerFill: '#e7eef9',
    padding: [4, 4, 4, 4],
  },
})

/**
 * The empty first column takes up the free width and pushes the 220 points of the summary to the
 * right edge.
 */
const summaryTable = (rows: readonly [label: string, value: string][]): Block => ({
  margin: [0, 12, 0, 0],
  columns: [
    { width: '*', text: '' },
    {
      width: 220,
      table: {
        widths: ['*', 'auto'],
        body: rows.map(([label, value]) => [
          { text: label, bold: true },
          { text: value, alignment: 'right' },
        ]),
      },
      rules: { padding: [4, 2, 4, 2] },
    },
  ],
})

/**
 * Tied together by kind, so that checking kind also tells the compiler which record it holds.
 */
type GreffeRecord = { kind: 'invoice'; record: Invoice } | { kind: 'receipt'; record: Receipt }

/** What differs between the two papers. */
function factsOf({ kind, record }: GreffeRecord, labels: Labels, money: (cents: number) => string) {
  if (kind === 'invoice') {
    const { number, issuedAt, totalCents, paidCents } = record
    // The amount left stops at 0: with a total of 1000 and 1500 paid it is 0, not -500.
    const summary: [string, string][] = [
      [labels.total, money(totalCents)],
      [labels.paid, money(paidCents)],
      [labels.remaining, money(Math.max(0, totalCents - paidCents))],
    ]
    return { title: labels.invoiceTitle, number, date: issuedAt, summary }
  }
  const { at, amountCents, methodLabel, reference = '' } = record
  // The reference gets a row only if something remains after trimming. The empty number returned
  // below makes the layout skip its number line.
  const summary: [string, string][] = [
    [labels.paid, money(amountCents)],
    [labels.method, methodLabel],
    ...(reference.trim() ? [[labels.reference, reference.trim()] as [string, string]] : []),
  ]
  return { title: labels.receiptTitle, number: '', date: at, summary }
}

type GreffeDocument = GreffeRecord & {
  tournament?: GreffeTournament
  organizer?: Organizer
  /** Its code, "EUR". */
  currency?: string
}

/** What the registration desk hands out: the invoice of a person or a club, or the receipt of a payment. */
export function buildGreffeDocument(
  { tournament = {}, organizer = {}, currency = 'EUR', ...greffe }: GreffeDocument,
  t: Translate,
): DocumentDescription {
  const labels = greffeLabels(t)
  // Missing lines count as none, and then the table is left out altogether, head included.
  const { payer, lines = [] } = greffe.record
  // The currency is bound here, so the summary uses the same one as the table of lines.
  const { title, number, date, summary } = factsOf(greffe, labels, (cents) => writeMoney(cents, currency))
  const name = tournament.name?.trim() ?? ''
  const place = joined([tournament.location, datesOf(tournament)], ' · ')
  const right = { alignment: 'right' } as const
  // The organiser's name gives way to the competition's, the payer's name to the label, and the
  // mention to the exemption. These use ||, not ??, so that a text of blanks falls back as well.
  return {
    info: documentInfo(joined([title, number], ' ')),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [40, 40, 40, 50],
    defaultStyle: { fontSize: 10 },
    content: [
      {
        columns: [
          {
            width: '*',
            stack: [
              { text: organizer.name?.trim() || name, bold: true, fontSize: 12 },
              ...[...linesIn(organizer.address), ...linesIn(organizer.legalId)].map(small),
            ],
          },
          {
            width: 'auto',
            stack: [
              { text: title, bold: true, fontSize: 18, ...right },
              ...(number ? [{ text: `${labels.number} ${number}`, ...right }] : []),
              { text: `${labels.date} ${writeDate(date)}`, ...right },
            ],
          },
        ],
      },
      { text: name, bold: true, margin: [0, 18, 0, 0] },
      { text: place, ...DETAIL },
      {
        margin: [0, 14, 0, 14],
        stack: [
          { text: labels.payer, ...NOTE },
          { text: payer.name?.trim() || payer.label?.trim() || '', bold: true },
          ...linesIn(payer.address).map(small),
        ],
      },
      ...(lines.length ? [linesTable(lines, labels, currency)] : []),
      summaryTable(summary),
      { text: organizer.mention?.trim() || EXEMPTION, italics: true, fontSize: 9, margin: [0, 24, 0, 0] },
      { text: labels.thanks, ...NOTE, margin: [0, 6, 0, 0] },
    ],
  }
}
