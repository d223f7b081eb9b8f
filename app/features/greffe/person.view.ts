/*
 * Renders the open file of one archer: documents, payment, departures, Ianseo status, note and
 * check-in. `renderPerson` puts the sections together, and they all draw on the same ledger person
 * and view model. Rights differ by section: collecting governs payments, invoices and exemption,
 * welcoming governs documents, note and check-in, and the status has a right of its own. The
 * `data-step` numbers follow the work at the desk: 1 for a missing required document, 2 for the
 * amount, 3 for the welcome.
 */
import type { Departure, LedgerPerson } from '../../core/engine/greffe/ledger'
import { phaseNamed } from '../../core/engine/locks/locks'
import { licenceOf, listedName } from '../../core/engine/names'
import { statusLabels } from '../../core/engine/registrations/status-labels'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { type Html, html } from '../../core/ui/html'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import { lockToggleMarkup } from '../../core/ui/lock/lock-toggle'
import type { GreffeViewModel } from './greffe.vm'
import { renderInvoices, renderPaymentForm, renderPayments, timeOf } from './payments.view'
import { excessPill, statusPill, withdrawnPill } from './pills'
import { documentLabel, personName, placeOf, rankLabel, sessionLabel } from './texts'

function renderDeparture(departure: Departure, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  // The session's own name is renamed here, as it would otherwise hide the imported `sessionLabel`
  // function called below.
  const {
    rank,
    session,
    sessionLabel: name,
    division,
    cls,
    targetNo,
    unpriced,
    exempt,
    priceCents,
    tariffLabel,
  } = departure
  const target = placeOf(targetNo)
  // A departure without division and class leaves an empty text after trimming, and one without a
  // target leaves nothing; both are filtered out before joining.
  const notes = [
    sessionLabel(t, { order: session, name }),
    `${division} ${cls}`.trim(),
    target && t('greffe.target', { target }, 'target {target}'),
  ]
  // A missing tariff is checked first, so even an exempt departure shows that no price was found
  // for it. Only then does exemption hide the amount.
  const price = () => {
    if (unpriced) return html`<span class="mw-pill mw-pill--warning">${t('greffe.unpriced', 'No tariff')}</span>`
    return exempt ? t('greffe.status.exempt', 'Exempt') : vm.money(priceCents)
  }
  return html`
    <li class="greffe-line-item">
      <span class="mw-list__text">
        <span class="mw-list__title">${rankLabel(t, rank)}</span>
        <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
      </span>
      <span class="greffe-price">${price()}${tariffLabel && html`<small>${tariffLabel}</small>`}</span>
    </li>`
}

function renderDepartures(person: LedgerPerson, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  // The total is the ledger's own figure and is not added up from the lines above it. Exemption is
  // ticked for the person as a whole, not for a single departure.
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('greffe.section.departures', 'Départs')}</h3>
      <ul class="greffe-lines">
        ${person.departures.map((departure) => renderDeparture(departure, vm))}
        <li class="greffe-line-item greffe-total"><span>${t('greffe.total', 'Total')}</span><span class="greffe-price">${vm.money(person.dueCents)}</span></li>
      </ul>
      <label class="mw-check"><input type="checkbox" name="exempt" ${person.status === 'exempt' && html`checked`} data-lock-write ${!vm.mayCollect && html`disabled`}>${t('greffe.exempt', 'Exempt from paying (Ianseo: "free")')}</label>
    </section>`
}

function renderDocuments(person: LedgerPerson, vm: GreffeViewModel): Html | false {
  const { t } = vm.i18n
  const { documents = [] } = vm.bundle().config
  // Without configured documents the section is left out. A box is ticked only for a stored
  // `true`, so a document nobody has touched counts as missing. Only a required one that is still
  // missing carries step 1; once ticked, it drops out of the steps.
  return (
    documents.length > 0 &&
    html`
      <section class="greffe-papers">
        <h3>${t('greffe.section.documents', 'Documents')}</h3>
        ${documents.map((document) => {
          const isTicked = person.documents[document.id] === true
          const step = document.required && !isTicked && html`data-step="1"`
          return html`
            <label class="mw-check"><input type="checkbox" name="document" value="${document.id}" ${isTicked && html`checked`} ${step} data-lock-write ${!vm.mayWelcome && html`disabled`}>
              <span>${documentLabel(document, t)}${document.required && html` <small class="mw-muted">${t('greffe.required', 'required')}</small>`}</span></label>`
        })}
      </section>`
  )
}

/** Ianseo's status is part of the registration, which has a padlock of its own. */
function renderStatus({ ianseoStatus, documentsOk }: LedgerPerson, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const title = t('greffe.section.ianseoStatus', 'May shoot?')
  const phase = phaseNamed('participant')
  // The spread copies own properties only, so whatever the padlock needs from the view model must
  // not sit on a prototype. Whoever may not set locks gets a fixed padlock.
  const padlock = { ...vm, phase, compact: true, isFixed: !vm.may(tournamentOperations.setLock) }
  // The card has its own lock scope, apart from the rest of the file, and shows the padlock only
  // while that phase is locked. Keys from `Object.entries` are strings, hence the conversion
  // before comparing with the numeric status. The hint about missing documents appears only for
  // statuses up to 1; a higher one gets the general help.
  return html`
    <section class="mw-card" ${lockScope(vm.tournamentId, phase)}>
      <div class="mw-card__header"><h3 class="mw-card__title">${title}</h3>${lockedPhase(vm.tournamentId, phase) && lockToggleMarkup(padlock)}</div>
      <select class="mw-input" name="ianseoStatus" aria-label="${title}" aria-describedby="greffe-status-help" data-lock-write ${!vm.maySetStatus && html`disabled`}>
        ${Object.entries(statusLabels(vm.i18n)).map(([status, label]) => html`<option value="${status}" ${Number(status) === ianseoStatus && html`selected`}>${label}</option>`)}
      </select>
      <p class="mw-field__hint" id="greffe-status-help">${
        !documentsOk && ianseoStatus <= 1
          ? t(
              'greffe.ianseoStatusDocs',
              'Required documents are missing: “Cannot shoot - documents incomplete” may be the right status.',
            )
          : t('greffe.ianseoStatusHelp', 'Status written in Ianseo for every entry of this person.')
      }</p>
    </section>`
}

/** Of what is owed and paid, beside its title. */
export const sum = (label: string, amount: string) =>
  html`<li><span class="mw-muted">${label}</span> <strong class="mw-num">${amount}</strong></li>`

function renderPaid(person: LedgerPerson, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  // `as const` keeps `kind` as the literal that the payment functions expect, not just any string.
  const selected = { kind: 'person', key: person.key } as const
  const { club, paidCents, balanceCents, dueCents } = person
  // With a balance of -500, "Left to pay" shows 0, the excess line shows 500 and there is no form.
  // With a balance of 500, the form appears for those who may collect. The invoice buttons get the
  // amount due instead, so they remain usable after full payment.
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <h3 class="mw-card__title">${t('greffe.section.payment', 'Payment')}</h3>
        <ul class="greffe-sums">
          ${sum(t('greffe.paid', 'Paid'), vm.money(paidCents))}
          ${sum(t('greffe.remaining', 'Left to pay'), vm.money(Math.max(0, balanceCents)))}
        </ul>
      </header>
      ${renderExcess(vm, balanceCents)}
      ${balanceCents > 0 && vm.mayCollect && renderPaymentForm(vm, selected, balanceCents)}
      ${renderPayments(vm.paymentsOf(selected), vm, 'clubs')}
      <div class="mw-row">
        ${renderInvoices(vm, selected, dueCents)}
        ${club.code && html`<button class="mw-btn mw-btn--ghost" type="button" data-club="${club.code.trim()}">${t('greffe.actions.openClub', { club: club.name || club.code }, 'Club {club}')}</button>`}
      </div>
    </section>`
}

/** Stays until the money is given back and the payment corrected: else the box would hold less than was collected. */
export const renderExcess = (vm: GreffeViewModel, balanceCents: number): Html | false =>
  balanceCents < 0 &&
  html`
    <p>${excessPill(vm, balanceCents)}</p>
    <p class="mw-muted">${vm.i18n.t('greffe.tooMuchHint', 'Once it is given back, cancel the payment and record the right amount.')}</p>`

/**
 * Draws one of two footers. An archer already welcomed gets the time and a button to undo it,
 * whose empty `data-check-in` stands against the "1" of the welcome button. Undoing does not
 * depend on the documents.
 */
function renderWelcome(person: LedgerPerson, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const { checkedIn, checkedInAt, documentsOk, settled } = person
  const disabled = !vm.mayWelcome && html`disabled`
  if (checkedIn) {
    return html`
      <footer class="greffe-welcome">
        <p class="greffe-welcomed">✓ ${t('greffe.welcomed', 'Welcomed')}${checkedInAt && ` · ${timeOf(checkedInAt, vm)}`}</p>
        <button class="mw-btn mw-btn--secondary" type="button" data-check-in="" data-lock-write ${disabled}>${t('greffe.actions.uncheck', 'Cancel the check-in')}</button>
      </footer>`
  }
  // Missing documents block the welcome only if the configuration asks for that. Money never does:
  // an unpaid balance changes the hint and leaves the button usable.
  const isBlocked = vm.bundle().config.requireDocuments && !documentsOk
  // The blocking reason goes first, so somebody who lacks documents and still owes reads about the
  // documents. Once both are settled there is no hint.
  const hint = isBlocked
    ? t('greffe.blockedByDocuments', 'Check the required documents first.')
    : !settled && t('greffe.welcomeUnpaid', 'Not fully paid yet: you can still welcome them.')
  return html`
    <footer class="greffe-welcome">
      <p class="mw-muted">${hint}</p>
      <button class="mw-btn mw-btn--primary" type="button" data-check-in="1" data-step="3" data-lock-write ${isBlocked ? html`disabled` : disabled}>${t('greffe.actions.check', 'Welcome')}</button>
    </footer>`
}

export function renderPerson(person: LedgerPerson, vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const { club, code, note, key } = person
  const label = t('greffe.note', 'Note')
  const licence = licenceOf(code)
  // Either fact may be missing, and the filter below then drops it together with its separator.
  const facts = [club.name, licence && `${t('greffe.licence', 'Licence')} ${licence}`]
  // The key has the prefix `person:`, so it cannot be confused with a bare ledger key. If the
  // listed name comes out empty, `personName` fills the heading.
  return html`
    <article class="greffe-open" data-key="person:${key}">
      <header class="greffe-head">
        <button class="mw-btn mw-btn--ghost greffe-back" type="button" data-role="back">‹ ${t('greffe.back', 'Back')}</button>
        <div class="greffe-who">
          <h2>${listedName(person.lastName, person.firstName) || personName(person)}</h2>
          <p class="mw-muted">${facts.filter(Boolean).join(' · ')}</p>
        </div>
        ${withdrawnPill(person, vm)}
        ${statusPill(person, vm)}
      </header>
      ${renderDocuments(person, vm)}
      <div class="greffe-sections">
        ${renderPaid(person, vm)}
        <div class="greffe-column">
          ${renderDepartures(person, vm)}
          ${renderStatus(person, vm)}
          <section class="mw-card">
            <label class="mw-field">
              <span class="mw-card__title">${label}</span>
              <textarea class="mw-input" name="note" rows="2" maxlength="2000" data-lock-write ${!vm.mayWelcome && html`disabled`}>${note}</textarea>
            </label>
          </section>
        </div>
      </div>
      ${renderWelcome(person, vm)}
    </article>`
}
