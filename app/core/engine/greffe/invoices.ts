/*
 * Fills in an invoice from the ledger wherever the form has left something out. The payer's kind
 * and key pick a club with its members or a single person, and their starts become the lines from
 * which the total is added up. What the form does give wins over what the ledger says. The result
 * has no number or date yet, and a number is put together apart, from a prefix and a sequence.
 */
import { sum } from '../../collections'
import type { GreffeBundle } from './bundle'
import type { GreffeLedger, LedgerPerson } from './ledger'
import type { DeskConfig, Invoice, InvoiceLine, NewInvoice } from './records'

/** What stands before the numbers of invoices while nobody has said otherwise. */
export const prefixOf = ({ invoicePrefix }: DeskConfig, code = '') =>
  invoicePrefix ?? (code.trim() ? `${code.trim()}-` : 'F-')

/**
 * Pads but never cuts the sequence: "F-" and 7 give F-0007, while 12345 keeps its five digits.
 */
export const invoiceNumber = (prefix: string, seq: number) => prefix.trim().slice(0, 20) + String(seq).padStart(4, '0')

/**
 * Starts that cost nothing, such as those of an exempt person, leave no line.
 */
const linesOf = ({ name, code, departures }: LedgerPerson): InvoiceLine[] =>
  departures
    .filter(({ priceCents }) => priceCents !== 0)
    .map(({ rank, session, sessionLabel, division, cls, tariffLabel, priceCents }) => ({
      person: name,
      code,
      rank,
      session,
      sessionLabel,
      category: `${division} ${cls}`.trim(),
      tariff: tariffLabel,
      amountCents: priceCents,
    }))

/** An invoice with all that its form has left out, but for its number; nothing where there is nobody to pay for. */
export function draftInvoice(
  { config, tournament }: Pick<GreffeBundle, 'config' | 'tournament'>,
  { people, clubs }: GreffeLedger,
  given: NewInvoice,
): Omit<Invoice, 'seq' | 'number' | 'issuedAt'> | undefined {
  const { kind = 'person', key = '', name = '', address = '' } = given.payer ?? {}
  const club = kind === 'club' ? clubs.find(({ code }) => code === key) : undefined
  // The check of the kind keeps an unknown club's key from matching a person's.
  const concerned = club?.people ?? people.filter((person) => kind === 'person' && person.key === key)
  if (!concerned.length && !given.lines) return
  const lines = given.lines ?? concerned.flatMap(linesOf)
  const totalCents = given.totalCents ?? sum(lines.map(({ amountCents }) => amountCents))
  // The club's credit is added only to a sum worked out here, not to one that was given.
  const paidCents = given.paidCents ?? sum(concerned.map((person) => person.paidCents)) + (club?.creditCents ?? 0)
  return {
    ...(given.id && { id: given.id }),
    payer: {
      kind,
      key,
      name: name.trim() || club?.name || concerned[0]?.name || '',
      address: address.trim(),
    },
    lines,
    totalCents,
    paidCents: Math.min(paidCents, totalCents),
    organizer: given.organizer ?? config.organizer ?? {},
    tournament: given.tournament ?? tournament,
  }
}
