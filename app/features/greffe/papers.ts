/*
 * Turns payments and invoices into PDF documents and runs the dialog that issues a new invoice.
 * Both print functions give the export service a callback that builds the document, so the PDF
 * code is loaded when that callback runs. A receipt is put together from the current ledger,
 * whereas an invoice prefers the details stored with it. Issuing ends in the same print function
 * that serves for printing again.
 */
import { allocationsOf } from '../../core/engine/greffe/ledger'
import { newRecordId } from '../../core/engine/greffe/money'
import type { Invoice, Payment } from '../../core/engine/greffe/records'
import { textField } from '../../core/ui/form/fields'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { GreffeViewModel, Selected } from './greffe.vm'
import { keepScansOut } from './scanned-licence'
import { methodLabels, personName } from './texts'

/**
 * A dynamic import keeps the PDF builder out of the initial load; later calls reuse the loaded
 * module.
 */
const loadDocument = () => import('../../core/pdf/documents/greffe')

/** What a payment was for, and how it was made. */
export function printReceipt(vm: GreffeViewModel, payment: Payment) {
  const { t } = vm.i18n
  const { tournament, config } = vm.state.bundle
  // Allocations hold person keys only. A key that is no longer in the ledger, or has an empty
  // name, is printed as it stands.
  const names = new Map(vm.ledger().people.map(({ key, name }) => [key, name]))
  const lines = allocationsOf(payment).map(({ person, amountCents }) => ({
    person: names.get(person) || person,
    amountCents,
  }))
  // A method without a label falls back to its stored code.
  const record = { ...payment, lines, methodLabel: methodLabels(t)[payment.method] ?? payment.method }
  return vm.pdfExportService.exportDocument(t('greffe.pdf.receipt', 'Receipt'), async () => {
    const { buildGreffeDocument } = await loadDocument()
    const greffe = { kind: 'receipt', record, tournament: tournament ?? {}, organizer: config.organizer } as const
    return {
      description: buildGreffeDocument({ ...greffe, currency: tournament?.currency }, t),
      filename: `recu-${payment.id}.pdf`,
    }
  })
}

/** An invoice as it was issued, with what was said then of the competition and its organiser. */
export function printInvoice(vm: GreffeViewModel, record: Invoice) {
  const { t } = vm.i18n
  // The invoice's own copy comes first, so later changes to the competition do not alter it.
  // Today's details stand in only where it has none.
  const tournament = record.tournament ?? vm.state.bundle.tournament
  const organizer = record.organizer ?? vm.state.bundle.config.organizer
  return vm.pdfExportService.exportDocument(t('greffe.pdf.invoice', 'Invoice'), async () => {
    const { buildGreffeDocument } = await loadDocument()
    return {
      description: buildGreffeDocument(
        { kind: 'invoice', record, tournament: tournament ?? {}, organizer, currency: tournament?.currency },
        t,
      ),
      filename: `facture-${record.number}.pdf`,
    }
  })
}

/** Asks to whom the invoice goes, issues it and prints it. */
export async function openInvoice(vm: GreffeViewModel, selected: Selected, name: string) {
  const { t } = vm.i18n
  // Goes by what is due, not by what is left: a withdrawn archer who owed 1000 and has paid it is
  // named too. When no club is selected, the list is empty.
  const billed = vm.selectedClub()?.people.filter(({ withdrawn, dueCents }) => withdrawn && dueCents > 0) ?? []
  const names = billed.map(personName).join(', ')
  // Of this dialog: asked for again after a lost answer, it is the same invoice.
  const id = newRecordId()
  const invoice = await openFormDialog<{ name: string; address: string }, Invoice>({
    i18n: vm.i18n,
    title: t('greffe.invoice.title', 'Issue an invoice'),
    values: { name, address: '' },
    fields: (form) => html`
      <p class="mw-muted">${t('greffe.invoice.hint', 'Invoices are numbered in sequence and cannot be changed once issued.')}</p>
      ${names && html`<p class="mw-alert mw-alert--warning">${t('greffe.invoice.withdrawn', { names }, 'Withdrawn, and still on this invoice: {names}. Exempt whoever need not pay first.')}</p>`}
      ${textField(form, 'name', t('greffe.invoice.payerName', 'Invoice to'), { required: true })}
      ${textField(form, 'address', t('greffe.invoice.payerAddress', 'Address'), { lines: 3 })}`,
    saveLabel: t('greffe.invoice.issue', 'Issue the invoice'),
    // What is issued stays.
    listen: (dialog) => keepScansOut(dialog, vm),
    save: (payer) => vm.issueInvoice(id, selected, payer),
  })
  // No invoice comes back if the dialog ends without issuing one, and then nothing is printed. By
  // this point the invoice exists, whatever becomes of the printing.
  if (invoice) await printInvoice(vm, invoice)
}
