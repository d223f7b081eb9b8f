/*
 * Renders the money side of the desk for an archer or a club: the payment form, the list of
 * payments and the invoice buttons. These functions only build markup from the view model and
 * attach no listeners; what a click or an input refers to is carried in names and data attributes.
 * What has been typed so far lives in the view model's draft, so drawing the form again keeps it.
 * Amounts are in cents until `vm.money` or `vm.amountIn` writes them out.
 */
import { localDay } from '../../core/days'
import type { LedgerClub } from '../../core/engine/greffe/ledger'
import { PAYMENT_METHODS, type Payment } from '../../core/engine/greffe/records'
import { formatDays } from '../../core/i18n/days'
import { writeTime } from '../../core/i18n/typed'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import type { GreffeViewModel, Selected } from './greffe.vm'
import { withdrawnLabel, withdrawnPill } from './pills'
import { methodLabels, personName } from './texts'

/** When something was stored, as the clock on the wall showed it. */
function momentOf(at: string, { i18n }: GreffeViewModel) {
  const moment = new Date(at)
  // A text that is no date is shown as stored, where the lines below would print NaN.
  if (Number.isNaN(moment.getTime())) return at
  const [locale, day] = [i18n.getLocale(), localDay(moment)]
  // Hours and minutes are local and padded, so five past nine becomes 09:05 before the locale has
  // its say.
  const time = `${String(moment.getHours()).padStart(2, '0')}:${String(moment.getMinutes()).padStart(2, '0')}`
  return `${formatDays(locale, day, day, { day: 'numeric', month: 'short' })}, ${writeTime(time, locale)}`
}

/**
 * Relies on `momentOf` joining day and time with a comma and a space, and on the time having no
 * such pair itself. The last piece is taken because the day may contain commas in some locales.
 */
export const timeOf = (at: string, vm: GreffeViewModel) => momentOf(at, vm).split(', ').at(-1)!

/** Those in a club who still owe: it need not pay for all of them. */
function renderMembers(club: LedgerClub, vm: GreffeViewModel): Html | false {
  const { t } = vm.i18n
  const owing = club.people.filter(({ balanceCents }) => balanceCents > 0)
  const areGone = owing.every(({ withdrawn }) => withdrawn)
  // One archer who still owes leaves nothing to choose, so the list is dropped. If that one has
  // withdrawn it is shown all the same, so that nobody pays for an absent archer unawares.
  if (owing.length < 2 && !areGone) return false
  // `includes` compares objects, not keys: the view model must answer with the very person objects
  // of this club's ledger, or no box would be ticked.
  const chosen = vm.paidByClub(club)
  // Counts only those who still owe: with three owing and two of them chosen, the note says 2 of
  // 3.
  const counts = { n: owing.filter((person) => chosen.includes(person)).length, m: owing.length }
  return foldOut(
    {
      id: 'greffe-members',
      title: t('greffe.pay.members', 'For whom'),
      note: areGone
        ? `${owing.map(personName).join(', ')} · ${withdrawnLabel(vm)}`
        : t('greffe.pay.chosen', counts, '{n} of {m} archers'),
    },
    html`
      <div class="greffe-documents">
        ${owing.map((person) => html`<label class="mw-check"><input type="checkbox" name="member" value="${person.key}" ${chosen.includes(person) && html`checked`}><span class="greffe-member">${personName(person)} ${withdrawnPill(person, vm)}</span><span class="greffe-price">${vm.money(person.balanceCents)}</span></label>`)}
      </div>`,
  )
}

/**
 * `money` is taken off the view model and called on its own, so it must not depend on `this`.
 */
export const creditNote = ({ i18n, money }: GreffeViewModel, cents: number) =>
  i18n.t('greffe.clubCredit', { amount: money(cents) }, 'Club credit not assigned to an archer: {amount}')

/** Takes the money of an archer, or of a club for its archers. */
export function renderPaymentForm(
  vm: GreffeViewModel,
  selected: Selected,
  balanceCents: number,
  club?: LedgerClub,
): Html {
  const { t } = vm.i18n
  // The draft's id becomes the form's key, which ties the markup to one payment in the making.
  const draft = vm.draftOf(selected)
  const labels = methodLabels(t)
  // An archer has no club credit, and 0 keeps the credit line out of the form.
  const left = club ? vm.leftByClub(club) : 0
  const reference = t('greffe.pay.reference', 'Reference (cheque number, transfer…)')
  const payer = t('greffe.pay.payerLabel', 'Payer shown on the receipt (club treasurer…)')
  // A club gets two things more than an archer: the choice of members and the payer's name for the
  // receipt. An unreadable amount marks the field as invalid and points to the message by its id,
  // so the two have to appear together.
  return html`
    <form class="greffe-pay" data-key="${draft.id}" data-role="pay" novalidate autocomplete="off">
      ${club && renderMembers(club, vm)}
      <label class="greffe-amount">
        <span class="mw-field__label">${t('greffe.pay.amount', 'Amount')}</span>
        <input class="mw-input" name="amount" inputmode="decimal" value="${vm.amountIn(draft, balanceCents)}" data-step="2" data-lock-write ${draft.isUnreadable && html`aria-invalid="true" aria-describedby="greffe-amount-error"`}>
      </label>
      ${draft.isUnreadable && html`<p class="mw-field__error" id="greffe-amount-error" role="alert">${t('greffe.pay.unreadable', 'Write an amount such as 12,50.')}</p>`}
      ${left > 0 && html`<p class="mw-muted" role="status">${creditNote(vm, left)}</p>`}
      <div class="mw-row" role="group" aria-label="${t('greffe.pay.method', 'Payment method')}">
        ${PAYMENT_METHODS.map((method) => html`<button class="mw-chip" type="button" data-method="${method}" aria-pressed="${String(method === draft.method)}">${labels[method]}</button>`)}
      </div>
      <div class="greffe-collect">
        <input class="mw-input" name="reference" value="${draft.reference}" maxlength="80" placeholder="${reference}" aria-label="${reference}">
        ${club && html`<input class="mw-input" name="payerLabel" value="${draft.payerLabel}" maxlength="100" placeholder="${payer}" aria-label="${payer}">`}
        <button class="mw-btn mw-btn--primary" data-once data-lock-write>${club ? t('greffe.actions.payClub', 'Collect for the club') : t('greffe.actions.pay', 'Collect')}</button>
      </div>
    </form>`
}

/** Who has paid is named where that is not said already: a club for its archer, or everybody. */
type Naming = 'nobody' | 'clubs' | 'everybody'

/** A payment with what can be done about it. */
function renderPayment(payment: Payment, vm: GreffeViewModel, naming: Naming): Html {
  const { t } = vm.i18n
  const { amountCents, method, reference, at, payer, source, cancelledAt, id } = payment
  // Parts that do not apply are false or empty and are filtered out before joining, so no stray
  // separators remain. With `clubs`, a payer is named only if it is a club; an archer's own
  // payment says nothing more.
  const notes = [
    naming === 'everybody' && payer.label,
    momentOf(at, vm),
    naming === 'clubs' && payer.kind === 'club' && t('greffe.payments.byClub', { club: payer.label }, 'paid by {club}'),
    source === 'inscriptions' && t('greffe.payments.fromInscriptions', 'Marwen Inscriptions'),
    cancelledAt && t('greffe.payments.cancelled', 'cancelled'),
  ]
  const amount = vm.money(amountCents)
  // A cancelled payment stays in the list, struck through and without buttons. The receipt is open
  // to whoever sees the list, while cancelling needs the right to collect.
  return html`
    <li class="mw-list__item" data-key="${id}">
      <span class="mw-list__text">
        <span class="mw-list__title">${cancelledAt ? html`<s>${amount}</s>` : amount} · ${methodLabels(t)[method] ?? method}${reference && ` · ${reference}`}</span>
        <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
      </span>
      ${
        !cancelledAt &&
        html`
          <span class="mw-row">
            <button class="mw-btn mw-btn--secondary" type="button" data-receipt="${id}">${t('greffe.actions.receipt', 'Receipt')}</button>
            ${vm.mayCollect && html`<button class="mw-btn mw-btn--ghost" type="button" data-cancel-payment="${id}" data-lock-write>${t('greffe.actions.cancelPayment', 'Cancel')}</button>`}
          </span>`
      }
    </li>`
}

/**
 * Without a `naming` argument nobody is named, which suits a list whose payer is plain from its
 * surroundings.
 */
export const renderPayments = (payments: readonly Payment[], vm: GreffeViewModel, naming: Naming = 'nobody'): Html =>
  payments.length
    ? html`<ul class="mw-list">${payments.map((payment) => renderPayment(payment, vm, naming))}</ul>`
    : html`<p class="mw-muted greffe-none">${vm.i18n.t('greffe.payments.none', 'No payment yet.')}</p>`

/** The way to an invoice, and those that were issued, to be printed again. */
export function renderInvoices(vm: GreffeViewModel, selected: Selected, dueCents: number): Html {
  const { t } = vm.i18n
  const label =
    selected.kind === 'club' ? t('greffe.actions.clubInvoice', 'Club invoice') : t('greffe.actions.invoice', 'Invoice')
  // Issued invoices can be printed again without the right to collect; issuing a new one needs it.
  // The button goes by what is due, not by what is left, so an archer who owed 1000 and has paid
  // it can still get an invoice.
  return html`
    ${vm.invoicesOf(selected).map(
      ({ seq, number, totalCents }) => html`
          <button class="mw-btn mw-btn--secondary" type="button" data-invoice="${seq}" title="${t('greffe.invoice.again', 'Print this invoice again')}">${number} · ${vm.money(totalCents)}</button>`,
    )}
    ${vm.mayCollect && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="invoice" data-lock-write ${dueCents <= 0 && html`disabled`}>${label}</button>`}`
}
