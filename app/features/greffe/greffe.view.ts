/*
 * Draws the registration desk and answers what is pressed or typed there. `render` builds the page
 * with an empty list; `bind` fills that list, attaches the handlers and redraws the parts when the
 * view model reports a change. Search, mode, filters and whoever is open live in `vm.view`, so
 * handlers change the state first and draw afterwards. Presses, steps through the list, scans and
 * the search all open or close somebody through `open`, which also looks after the scroll
 * position.
 */
import './greffe.css'
import syncIcon from 'lucide-static/icons/refresh-cw.svg?raw'
import settingsIcon from 'lucide-static/icons/settings.svg?raw'
import type { LedgerClub, LedgerPerson } from '../../core/engine/greffe/ledger'
import { PAYMENT_METHODS, type PaymentMethod } from '../../core/engine/greffe/records'
import { competitionPage } from '../../core/ui/competition-page'
import { afterPaint, find, on, redraw, selectOnClick, whileShown } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { createItems, setChildren } from '../../core/ui/items'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { searchField } from '../../core/ui/search-field'
import { clubRow, personRow, renderClub } from './club.view'
import type { Filter, GreffeViewModel, Selected } from './greffe.vm'
import { keepFocus } from './keep-focus'
import { openInvoice, printInvoice, printReceipt } from './papers'
import { renderPayments } from './payments.view'
import { renderPerson } from './person.view'
import { takeOutLicence } from './scanned-licence'
import { documentLabel, methodLabels, personName, sessionLabel } from './texts'

export { createGreffeViewModel as createViewModel } from './greffe.vm'

function renderFigures(vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const { people, checkedIn, collectedCents, outstandingCents } = vm.ledger().totals
  const figure = (label: string, value: string, look?: string | false) =>
    html`<div><dt>${label}</dt><dd class="${look}">${value}</dd></div>`
  return html`
    <dl class="greffe-figures">
      ${figure(t('greffe.stats.welcomed', 'Welcomed'), `${checkedIn}/${people}`)}
      ${figure(t('greffe.stats.collected', 'Collected'), vm.money(collectedCents))}
      ${figure(t('greffe.stats.outstanding', 'Still to collect'), vm.money(outstandingCents), outstandingCents > 0 && 'is-due')}
    </dl>`
}

function renderBar(vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const { view } = vm
  const { sessions } = vm.bundle()
  const modes = { people: t('greffe.mode.people', 'Archers'), clubs: t('greffe.mode.clubs', 'Clubs') }
  // Typed by `Filter`, so a new filter without a label does not compile. The order of the keys is
  // the order of the chips.
  const filters: Record<Filter, string> = {
    all: t('greffe.filter.all', 'Everyone'),
    todo: t('greffe.filter.todo', 'Not welcomed yet'),
    due: t('greffe.filter.due', 'Still to pay'),
    done: t('greffe.filter.done', 'All done'),
  }
  const ofSession = t('greffe.filter.session', 'Départ shown')
  // Départs and filters concern archers only and vanish in the clubs mode. The choice of départ
  // needs at least two of them, and its value 0 stands for all.
  return html`
    ${searchField(t('greffe.search', 'Name, licence or club'), view.query)}
    <div class="greffe-choices">
      <div class="mw-segments">
        ${Object.entries(modes).map(([mode, label]) => html`<button type="button" data-mode="${mode}" aria-pressed="${String(mode === view.mode)}">${label}</button>`)}
      </div>
      ${
        view.mode === 'people' &&
        html`
          ${
            sessions.length > 1 &&
            html`
              <select class="mw-input greffe-session" name="session" aria-label="${ofSession}">
                <option value="0">${t('greffe.filter.allSessions', 'All départs')}</option>
                ${sessions.map((session) => html`<option value="${session.order}" ${session.order === view.session && html`selected`}>${sessionLabel(t, session)}</option>`)}
              </select>`
          }
          <div class="greffe-filters">
            ${Object.entries(filters).map(([filter, label]) => html`<button class="mw-chip" type="button" data-filter="${filter}" aria-pressed="${String(filter === view.filter)}">${label}</button>`)}
          </div>`
      }
    </div>`
}

/** What must lie in the box in the evening, and what else was taken. */
function renderTaken(vm: GreffeViewModel): Html | false {
  const { t } = vm.i18n
  const { byMethod, collectedCents } = vm.ledger().totals
  const labels = methodLabels(t)
  const taken = PAYMENT_METHODS.filter((method) => byMethod[method] > 0)
  // With nothing collected the answer is false instead of a card. The width is read at each call
  // and only sets whether the card is asked to be open, which it is from 900 pixels on.
  return (
    collectedCents > 0 &&
    html`
      <section class="mw-card mw-card--fold greffe-taken">
        ${foldOut(
          {
            id: 'greffe-taken',
            title: t('greffe.taken', 'Collected by payment method'),
            note: vm.money(collectedCents),
            isOpen: matchMedia('(width >= 900px)').matches,
          },
          html`
            <ul class="greffe-lines">
              ${taken.map((method) => html`<li class="greffe-line-item"><span>${labels[method]}</span><span class="greffe-price">${vm.money(byMethod[method])}</span></li>`)}
            </ul>`,
        )}
      </section>`
  )
}

/** While nobody is open: what to do, and what at the desk needs somebody. */
function renderNobody(vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  const n = vm.ledger().totals.unpriced
  // These payments have no archer under whom they could be opened, so they are listed here to be
  // cancelled.
  const strays = vm.strayPayments()
  return html`
    <div class="mw-stack" data-key="nobody">
      ${emptyState({
        icon: renderIcon('greffe'),
        title: t(
          'greffe.placeholder',
          'Search an archer by name or licence (a barcode reader works too), or switch to Clubs to collect for a whole club.',
        ),
      })}
      ${n > 0 && html`<p class="greffe-hint"><span class="mw-pill mw-pill--warning">${t('greffe.unpriced', 'No tariff')}</span> ${t('greffe.unpricedHint', { n }, '{n} archer(s) have no tariff: set the tariffs in the desk settings.')}</p>`}
      ${
        strays.length > 0 &&
        html`
          <section class="mw-card">
            <h2 class="mw-card__title">${t('greffe.strays.title', 'Payments without an archer')}</h2>
            <p class="mw-muted">${t('greffe.strays.hint', 'The archer was removed, or his licence was corrected since. Cancel the payment here, and record it anew with the right archer.')}</p>
            ${renderPayments(strays, vm, 'everybody')}
          </section>`
      }
      ${renderTaken(vm)}
    </div>`
}

function renderDetail(vm: GreffeViewModel): Html {
  // A person goes before a club; without either the pane tells what to do.
  const [person, club] = [vm.selectedPerson(), vm.selectedClub()]
  if (person) return renderPerson(person, vm)
  return club ? renderClub(club, vm) : renderNobody(vm)
}

/**
 * Leaves `none` and `list` empty, since `bind` fills them at its first draw. The `data-role` names
 * have to match those that `bind` looks up.
 */
export function render(vm: GreffeViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('greffe.title', 'Registration desk'),
      phase: 'accreditation',
      look: 'mw-page--full mw-standing greffe',
      actions: html`
        <div data-role="figures">${renderFigures(vm)}</div>
        ${
          vm.mayCollect &&
          html`
          ${vm.isLinked && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="sync" data-lock-write>${icon(syncIcon)}${t('greffe.actions.import', 'Sync with Marwen Inscriptions')}</button>`}
          <button class="mw-btn mw-btn--secondary" type="button" data-role="settings" aria-label="${t('greffe.actions.settings', 'Settings')}" data-lock-write>${icon(settingsIcon)}<span class="greffe-settings">${t('greffe.actions.settings', 'Settings')}</span></button>`
        }`,
    },
    html`
      <div class="greffe-panes mw-fill" data-role="panes">
        <div class="greffe-bar" data-role="bar">${renderBar(vm)}</div>
        <div class="greffe-list mw-card mw-card--flush">
          <div data-role="none"></div>
          <ul class="mw-list" data-role="list" data-kept></ul>
        </div>
        <div class="greffe-detail" data-role="detail">${renderDetail(vm)}</div>
      </div>`,
  )
}

/**
 * Expects what `render` returned to be in `container` already: it looks up the parts first and
 * holds on to them, so a redraw may change what is inside them but must not replace them.
 */
export function bind(container: HTMLElement, vm: GreffeViewModel) {
  const { i18n, view } = vm
  const { t } = i18n
  const [bar, figures, panes] = [find(container, 'bar'), find(container, 'figures'), find(container, 'panes')]
  const [list, detail] = [find(panes, 'list'), find(panes, 'detail')]
  const search = find<HTMLInputElement>(container, 'search')
  const rows = createItems<string>('li')
  // This and `club` are for handlers of controls that are drawn only with somebody open; otherwise
  // the result is undefined in spite of its type.
  const person = () => vm.selectedPerson()!
  const club = () => vm.selectedClub()!

  // Compares the kind too, since the code of a club and the key of a person could be the same
  // text.
  const isOpen = ({ kind, key }: Selected) => view.selected?.kind === kind && view.selected.key === key

  function drawList() {
    // The prefix keeps clubs and persons apart, as both kinds go through the same `rows`.
    const drawn =
      view.mode === 'clubs'
        ? vm
            .visibleClubs()
            .map((club) => [`club:${club.code}`, clubRow(club, vm, isOpen({ kind: 'club', key: club.code }))] as const)
        : vm
            .visiblePeople()
            .map(
              (one) =>
                [
                  `person:${one.key}`,
                  personRow(one, vm, { isOpen: isOpen({ kind: 'person', key: one.key }) }),
                ] as const,
            )
    setChildren(list, rows.draw(drawn))
    // An empty list has two reasons, told apart by whether the ledger has anybody at all.
    const nobody = vm.ledger().people.length
      ? t('greffe.noMatch', 'Nobody matches.')
      : t('greffe.noArchers', 'No archer registered yet: registrations come from the Registrations screen.')
    redraw(find(container, 'none'), drawn.length ? html`` : html`<p class="greffe-none mw-muted">${nobody}</p>`)
  }

  // Used while somebody types in the search, so that a keystroke does not wait for the list to be
  // drawn.
  const drawListLater = afterPaint(drawList)

  function drawRest() {
    const isOpen = Boolean(vm.selectedPerson() ?? vm.selectedClub())
    panes.classList.toggle('has-open', isOpen)
    container.querySelector('.greffe')!.classList.toggle('has-open', isOpen)
    redraw(bar, renderBar(vm))
    redraw(figures, renderFigures(vm))
    // The button lies among the actions of the page, outside the parts redrawn here, so its state
    // is set by hand. It is missing where the user may not collect or nothing is linked.
    const sync = container.querySelector<HTMLButtonElement>('[data-role=sync]')
    if (sync) sync.ariaBusy = String(vm.isSyncing())
    redraw(detail, renderDetail(vm))
  }

  function draw() {
    drawList()
    drawRest()
  }

  /** How far the list was scrolled that whoever is open replaces on a phone. */
  let listTop = 0

  // The scroll position has to be read before anything is redrawn, and only when nobody was open:
  // going from one archer to another keeps the position of the list. `has-open` tells the old
  // state before `drawRest` and the new one after it.
  function open(selected?: Selected, showList = drawList) {
    const wasOpen = panes.classList.contains('has-open')
    if (!wasOpen) listTop = scrollY
    vm.select(selected)
    showList()
    drawRest()
    detail.scrollTop = 0
    if (panes.classList.contains('has-open')) scrollTo(0, 0)
    else if (wasOpen) scrollTo(0, listTop)
    // With `nearest` nothing moves if the row is in view already, as after a press on it.
    if (selected) list.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }

  const keysShown = () =>
    view.mode === 'clubs' ? vm.visibleClubs().map(({ code }) => code) : vm.visiblePeople().map(({ key }) => key)

  /** Whether who is open is among those whom the search finds. */
  const isSought = ({ key }: Selected) => keysShown().includes(key) || vm.holders().of(view.query)?.key === key

  /** Answers whether that was somebody else than who is open. */
  function openOther(found?: LedgerPerson | LedgerClub): boolean {
    if (!found) return false
    // Only a club has `people`, which tells the two types apart.
    const selected: Selected =
      'people' in found ? { kind: 'club', key: found.code } : { kind: 'person', key: found.key }
    if (isOpen(selected)) return false
    open(selected)
    return true
  }

  /** Somebody at another desk may have registered him since this one was read. */
  async function openLate() {
    // Kept to compare after the wait: if the search says something else by then, or the page is
    // gone, nobody is opened. A failed refresh is passed over, and the licence is looked up in
    // what is already here.
    const sought = view.query
    await vm.refresh().catch(() => {})
    if (container.isConnected && view.query === sought) openOther(vm.holders().of(sought))
  }

  const focus = keepFocus(container, {
    search,
    detail,
    hasOpen: () => panes.classList.contains('has-open'),
    /** A barcode reader types the licence and presses Enter, wherever the focus is. */
    openLicence: (typed) => openOther(vm.holders().of(typed) ?? vm.holders().behind(typed)?.person),
    takeScan(field) {
      // Leaving the field fires its `change`, and the handler below saves the note for `person()`,
      // who must still be the one it was written for.
      const found = takeOutLicence(field, vm)
      // What is left of a note is saved before another archer is open.
      if (found) field.blur()
      return found?.code
    },
    openOnly() {
      const [only, ...others] = view.mode === 'clubs' ? vm.visibleClubs() : vm.visiblePeople()
      // Not awaited: the answer is false at once, and whoever turns up after the refresh is opened
      // then.
      if (!only) openLate()
      return others.length === 0 && openOther(only)
    },
    openNext(step) {
      const keys = keysShown()
      const at = keys.indexOf(view.selected?.key ?? '')
      // `at` is -1 if nobody is open or the list does not show him: of three rows, a step of 1
      // then takes the first and -1 the last. Past either end the key is undefined, and whoever is
      // open stays.
      const key = at < 0 ? keys.at(step > 0 ? 0 : -1) : keys[at + step]
      if (key !== undefined) open({ kind: view.mode === 'clubs' ? 'club' : 'person', key })
    },
  })

  // An emptied search closes whoever is open, and so does one that no longer finds him. In both
  // cases the list is drawn later, while the other parts follow at once if somebody is closed.
  on(container, 'input', '[data-role=search]', ({ value }) => {
    view.query = value
    const { selected } = view
    // Else the buttons beside the list would be about somebody else than it shows.
    if (selected && !(value.trim() && isSought(selected))) open(undefined, drawListLater)
    else drawListLater()
  })
  on<HTMLElement>(container, 'click', '[data-mode]', ({ dataset }) => {
    view.mode = dataset.mode as typeof view.mode
    // Archers and clubs are never in the list together, so the switch closes whoever was open.
    open()
  })
  on<HTMLElement>(container, 'click', '[data-filter]', ({ dataset }) => {
    view.filter = dataset.filter as Filter
    // The bar is drawn as well, as `aria-pressed` has to move to the chip chosen.
    draw()
  })
  on<HTMLSelectElement>(container, 'change', '[name=session]', ({ value }) => {
    view.session = Number(value)
    // The select shows its new value by itself, so the list is enough.
    drawList()
    focus.back()
  })
  on<HTMLElement>(container, 'click', '[data-person]', ({ dataset }) => open({ kind: 'person', key: dataset.person! }))
  on<HTMLElement>(container, 'click', '[data-club]', ({ dataset }) => open({ kind: 'club', key: dataset.club! }))
  on(container, 'click', '[data-role=back]', () => open())

  on(detail, 'change', '[name=document]', ({ value, checked }) => {
    const document = vm.bundle().config.documents!.find(({ id }) => id === value)!
    vm.setDocument(person(), value, checked, documentLabel(document, t))
    focus.back()
  })
  on(detail, 'change', '[name=exempt]', ({ checked }) => {
    vm.setExempt(person(), checked)
    focus.back()
  })
  on<HTMLSelectElement>(detail, 'change', '[name=ianseoStatus]', ({ value }) => {
    vm.setIanseoStatus(person(), Number(value), detail)
    focus.back()
  })
  // What a note replaces is what its user has seen there, whatever was read while he typed.
  on<HTMLTextAreaElement>(detail, 'change', '[name=note]', ({ value, defaultValue }) =>
    vm.setNote(person(), value, defaultValue),
  )
  // The button carries what it sets: '1' welcomes the archer, anything else takes it back.
  on<HTMLElement>(detail, 'click', '[data-check-in]', ({ dataset }) => vm.checkIn(person(), dataset.checkIn === '1'))

  const draftOf = () => vm.draftOf(view.selected!)
  selectOnClick(detail, '[name=amount]')
  on(detail, 'input', '[name=amount]', ({ value }) => {
    // An empty field clears the amount in the draft, and any typing takes back the mark of an
    // unreadable one.
    Object.assign(draftOf(), { amount: value || undefined, isUnreadable: false })
    // Some of it may be for nobody.
    if (vm.selectedClub()) redraw(detail, renderDetail(vm))
  })
  on(detail, 'input', '[name=reference]', ({ value }) => Object.assign(draftOf(), { reference: value }))
  on(detail, 'input', '[name=payerLabel]', ({ value }) => Object.assign(draftOf(), { payerLabel: value }))
  on(detail, 'change', '[name=member]', ({ value, checked }) => {
    draftOf().members.set(value, checked)
    draw()
  })
  on<HTMLElement>(detail, 'click', '[data-method]', ({ dataset }) => {
    const method = dataset.method as PaymentMethod
    // Set before the redraw, since the reference field focused below has to be on the page by
    // then.
    draftOf().method = method
    draw()
    // A number stands on these.
    if (method === 'cheque' || method === 'transfer') focus.to(detail.querySelector('[name=reference]')!)
    else focus.back()
  })
  on<HTMLFormElement>(detail, 'submit', '[data-role=pay]', (form, event) => {
    event.preventDefault()
    const amount = form.elements.namedItem('amount') as HTMLInputElement
    // Without success the form is drawn again and the amount selected, ready to be typed anew.
    // `amount` was found before that, so the redraw has to keep the same input element.
    if (vm.collect(view.selected!, amount.value)) return focus.back()
    draw()
    amount.focus()
    amount.select()
  })

  // Buttons carry only the id, so the payment is looked up at the press, in the bundle as it is
  // then.
  const paymentOf = (id?: string) => vm.state.bundle.payments.find((payment) => payment.id === id)!
  on<HTMLElement>(detail, 'click', '[data-receipt]', ({ dataset }) => printReceipt(vm, paymentOf(dataset.receipt)))
  on<HTMLElement>(detail, 'click', '[data-cancel-payment]', async ({ dataset }) => {
    // Found before the question, so the payment named in the dialog is the one cancelled, even if
    // the page is redrawn meanwhile.
    const payment = paymentOf(dataset.cancelPayment)
    const isSure = await openConfirmDialog({
      i18n,
      title: t('greffe.confirm.cancelTitle', 'Cancel this payment?'),
      message: `${payment.payer.label} · ${vm.money(payment.amountCents)}\n\n${t(
        'greffe.confirm.cancelMessage',
        'It stays in the history, marked as cancelled, and the balance is reopened.',
      )}`,
      confirmLabel: t('greffe.confirm.cancel', 'Cancel the payment'),
      cancelLabel: t('greffe.confirm.keep', 'Keep it'),
      danger: true,
    })
    if (isSure) vm.cancelPayment(payment)
    focus.back()
  })
  // `seq` is a number and a data attribute a string, hence the conversion for the strict
  // comparison.
  on<HTMLElement>(detail, 'click', '[data-invoice]', ({ dataset }) =>
    printInvoice(vm, vm.state.bundle.invoices.find(({ seq }) => seq === Number(dataset.invoice))!),
  )
  on(detail, 'click', '[data-role=invoice]', async () => {
    const name = view.selected!.kind === 'club' ? club().name : person().name || personName(person())
    await openInvoice(vm, view.selected!, name)
    focus.back()
  })

  on(container, 'click', '[data-role=sync]', () => vm.syncWithInscriptions())
  on(container, 'click', '[data-role=settings]', async () => {
    // Loaded at the press, as the settings are not needed to show the desk.
    const { openSettings } = await import('./settings-dialog')
    await openSettings(vm)
    focus.back()
  })

  whileShown(container, window, 'mw:locks-changed', draw)
  vm.onChange(container, draw)
  vm.onChange(container, vm.tellExcess)
  vm.follow(container)
  // Until this first draw the list is empty, as `render` leaves it. The focus comes last, once the
  // rows and the detail are there.
  draw()
  vm.tellExcess()
  focus.back()
}
