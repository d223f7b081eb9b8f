/*
 * Builds the small labels that sum up an archer: what is owed, what was paid in excess and whether
 * they have withdrawn. `statusPill` tests its cases in order and the first match wins, so moving a
 * line changes what is shown.
 */
import type { LedgerPerson } from '../../core/engine/greffe/ledger'
import { STATUS_WITHDRAWN } from '../../core/engine/registrations/licence-statuses'
import { statusLabels } from '../../core/engine/registrations/status-labels'
import { type Html, html } from '../../core/ui/html'
import type { GreffeViewModel } from './greffe.vm'

/**
 * Expects a negative balance and turns it round: -500 is shown as 500 too much.
 */
export const excessPill = ({ i18n: { t }, money }: GreffeViewModel, balanceCents: number): Html =>
  html`<span class="mw-pill mw-pill--warning">${t('greffe.tooMuch', { amount: money(-balanceCents) }, '{amount} too much')}</span>`

/** What somebody owes, in a word or two. */
export function statusPill({ status, balanceCents, unpriced }: LedgerPerson, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const amount = vm.money(balanceCents)
  const { tariffs = [] } = vm.bundle().config
  // Prices may come from the desk's tariffs or from `accPrices`. If there are none at all, a
  // missing tariff is no gap, and the archer simply has nothing to pay.
  const hasPrices = tariffs.length > 0 || vm.state.bundle.accPrices.length > 0
  if (status === 'free' && unpriced && hasPrices) {
    return html`<span class="mw-pill mw-pill--warning">${t('greffe.unpriced', 'No tariff')}</span>`
  }
  // Without a tariff, nobody knows what was too much.
  if (balanceCents < 0 && !unpriced) return excessPill(vm, balanceCents)
  // Tested after the excess, so somebody who paid too much does not pass as merely paid.
  if (status === 'paid') return html`<span class="mw-pill mw-pill--success">${t('greffe.status.paid', 'Paid')}</span>`
  if (status === 'free') return html`<span class="mw-pill">${t('greffe.status.free', 'Nothing to pay')}</span>`
  if (status === 'exempt') return html`<span class="mw-pill">${t('greffe.status.exempt', 'Exempt')}</span>`
  // Any status not caught above ends as "To pay".
  return status === 'partial'
    ? html`<span class="mw-pill mw-pill--warning">${t('greffe.status.partial', { amount }, 'Partly paid · {amount} left')}</span>`
    : html`<span class="mw-pill mw-pill--danger">${t('greffe.status.due', { amount }, 'To pay · {amount}')}</span>`
}

/**
 * The assertion relies on the labels having an entry for this status.
 */
export const withdrawnLabel = ({ i18n }: GreffeViewModel) => statusLabels(i18n)[STATUS_WITHDRAWN]!

/** For those who do not come, whatever they owe. */
export const withdrawnPill = ({ withdrawn }: LedgerPerson, vm: GreffeViewModel): Html | false =>
  withdrawn && html`<span class="mw-pill">${withdrawnLabel(vm)}</span>`
