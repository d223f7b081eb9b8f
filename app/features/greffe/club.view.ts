/*
 * Draws the archers and clubs of the desk: a row for each in a list, and the page of one club with
 * its sums, payments, invoices and archers. `personRow` serves lists inside and outside a club's
 * page, and `summary` both the row of a club and its head. Figures come from the ledger, while
 * rights, wording of money and payments come from the view model. There are no handlers here;
 * `data-person`, `data-club` and `data-role` mark what can be pressed.
 */
import type { LedgerClub, LedgerPerson } from '../../core/engine/greffe/ledger'
import { licenceOf } from '../../core/engine/names'
import { type Html, html } from '../../core/ui/html'
import type { GreffeViewModel } from './greffe.vm'
import { creditNote, renderInvoices, renderPaymentForm, renderPayments } from './payments.view'
import { renderExcess, sum } from './person.view'
import { excessPill, statusPill, withdrawnPill } from './pills'
import { personName } from './texts'

/**
 * Hidden from screen readers, for whom `personRow` says the same in words behind the name. The
 * span is there without the tick as well.
 */
const checkMark = (isThere: boolean) => html`<span class="greffe-mark" aria-hidden="true">${isThere && '✓'}</span>`

/** An archer in a list; a press opens him. Among those of his club, it is not named. */
export function personRow(person: LedgerPerson, vm: GreffeViewModel, { isOpen = false, inClub = false } = {}): Html {
  const { t } = vm.i18n
  const { key, club, code, departures, documentsOk, checkedIn } = person
  const n = departures.length
  // The number of départs appears from two on, and the club only outside its own page. Empty
  // entries drop out before joining, so no separator is left over.
  const notes = [licenceOf(code), n > 1 && t('greffe.departuresCount', { n }, '{n} départs'), !inClub && club.name]
  return html`
    <button class="mw-list__item" type="button" data-person="${key}" title="${!inClub && [personName(person), club.name].filter(Boolean).join(' · ')}" ${isOpen && html`aria-current="true"`}>
      ${checkMark(checkedIn)}
      <span class="mw-list__text">
        <span class="mw-list__title">${personName(person)}${checkedIn && html`<span class="mw-visually-hidden"> (${t('greffe.welcomed', 'Welcomed')})</span>`}</span>
        <span class="greffe-facts">
          <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
          ${withdrawnPill(person, vm)}
          ${!documentsOk && html`<span class="mw-pill mw-pill--warning">${t('greffe.documentsMissing', 'Documents')}</span>`}
          ${statusPill(person, vm)}
        </span>
      </span>
    </button>`
}

/**
 * Here `checkedIn` is a number, unlike that of a person: 3 welcomed out of 12 reads 3/12.
 */
const summary = ({ checkedIn, people }: LedgerClub, { i18n }: GreffeViewModel) =>
  i18n.t('greffe.club.summary', { welcomed: checkedIn, count: people.length }, '{welcomed}/{count} welcomed')

export function clubRow(club: LedgerClub, vm: GreffeViewModel, isOpen = false): Html {
  const { t } = vm.i18n
  const { code, name, balanceCents, people } = club
  const state = () => {
    if (balanceCents > 0) {
      return html`<span class="mw-pill mw-pill--danger">${t('greffe.status.due', { amount: vm.money(balanceCents) }, 'To pay · {amount}')}</span>`
    }
    // A negative balance counts as excess only if everybody has a tariff; while somebody has none,
    // what he will owe is not known yet. Until then the pill reads paid, as it does with a balance
    // of 0.
    return balanceCents < 0 && !people.some(({ unpriced }) => unpriced)
      ? excessPill(vm, balanceCents)
      : html`<span class="mw-pill mw-pill--success">${t('greffe.status.paid', 'Paid')}</span>`
  }
  return html`
    <button class="mw-list__item" type="button" data-club="${code}" ${isOpen && html`aria-current="true"`}>
      <span class="mw-list__text">
        <span class="mw-list__title">${name}</span>
        <span class="greffe-facts"><span class="mw-list__note">${summary(club, vm)}</span>${state()}</span>
      </span>
    </button>`
}

export function renderClub(club: LedgerClub, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const { code, name, people, dueCents, paidCents, creditCents, balanceCents } = club
  // Names the club to the payment form, the list of payments and the invoices alike; `as const`
  // keeps `kind` the literal 'club' rather than any string.
  const selected = { kind: 'club', key: code } as const
  // Credit is added to what was paid, and what is left never goes below 0: a balance of -500 cents
  // shows as 0 there and is handed to `renderExcess`, unless the credit note takes that place. The
  // form needs both a positive balance and the right to collect, while payments and invoices are
  // asked for either way.
  return html`
    <article class="greffe-open" data-key="club:${code}">
      <header class="greffe-head">
        <button class="mw-btn mw-btn--ghost greffe-back" type="button" data-role="back">‹ ${t('greffe.back', 'Back')}</button>
        <div class="greffe-who"><h2>${name}</h2><p class="mw-muted">${summary(club, vm)}</p></div>
      </header>
      <div class="greffe-sections">
        <section class="mw-card">
          <header class="mw-card__header">
            <h3 class="mw-card__title">${t('greffe.section.clubPayment', 'Club payment')}</h3>
            <ul class="greffe-sums">
              ${sum(t('greffe.clubTotal', 'Club total'), vm.money(dueCents))}
              ${sum(t('greffe.paid', 'Paid'), vm.money(paidCents + creditCents))}
              ${sum(t('greffe.remaining', 'Left to pay'), vm.money(Math.max(0, balanceCents)))}
            </ul>
          </header>
          <p class="mw-muted">${t('greffe.clubPaymentHint', 'One payment for the whole club: it is spread over what each archer still owes.')}</p>
          ${
            creditCents > 0
              ? html`<p class="mw-muted">${creditNote(vm, creditCents)}</p>`
              : renderExcess(vm, balanceCents)
          }
          ${balanceCents > 0 && vm.mayCollect && renderPaymentForm(vm, selected, vm.owedByClub(club), club)}
          ${renderPayments(vm.paymentsOf(selected), vm)}
          <div class="mw-row">${renderInvoices(vm, selected, dueCents)}</div>
        </section>
        <section class="mw-card mw-card--flush">
          <header class="mw-card__header"><h3 class="mw-card__title">${t('greffe.section.archers', 'Archers')}</h3></header>
          <ul class="mw-list">${people.map((person) => html`<li>${personRow(person, vm, { inClub: true })}</li>`)}</ul>
        </section>
      </div>
    </article>`
}
