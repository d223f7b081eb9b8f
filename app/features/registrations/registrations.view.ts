/*
 * Draws the registrations page of a competition and brings it to life. `render` returns the markup
 * with an empty place per session; `bind` needs that markup in the container, fills the places
 * with tables and attaches the listeners. The chosen session, filter text and folded panels live
 * in a record kept per tournament, so listeners change the record first and then redraw from it.
 * Archers picked in the search go on to their card, newcomers by way of a form.
 */
import { ownSessionName } from '../../core/engine/names'
import { emptyState } from '../../core/ui/empty-state'
import './registrations.css'
import downloadIcon from 'lucide-static/icons/download.svg?raw'
import badgeIcon from 'lucide-static/icons/image-down.svg?raw'
import filterIcon from 'lucide-static/icons/list-filter.svg?raw'
import searchIcon from 'lucide-static/icons/search.svg?raw'
import uploadIcon from 'lucide-static/icons/upload.svg?raw'
import { sum } from '../../core/collections'
import { folded } from '../../core/db/folded'
import { clubBadgeOperations } from '../../core/engine/club-badges/club-badges.operations'
import { registrationImportOperations } from '../../core/engine/registration-import/registration-import.operations'
import type { SessionRegistrations } from '../../core/engine/registrations/registration'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { takeAction } from '../../core/ui/address-action'
import { competitionPage } from '../../core/ui/competition-page'
import { afterPaint, find, on, redraw } from '../../core/ui/dom'
import { bindComboboxes, chosenIn } from '../../core/ui/form/combobox'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { keptByCompetition } from '../../core/ui/kept'
import { bindScreenControls } from '../../core/ui/screen-controls/screen-controls'
import { openArcher, openArcherCard } from './archer.view'
import { openClubBadge, openClubBadgeSync } from './club-badge-dialogs'
import { openImportDialog } from './import-dialog'
import { createInscriptionsSync } from './inscriptions'
import { askForNewArcher } from './new-archer'
import { exportParticipantsCsv } from './participants-export'
import { printedLists } from './printed-lists'
import { createRegistrationsViewModel, newArcherIn, type RegistrationsViewModel } from './registrations.vm'
import { sessionLabel } from './roster'
import { createSessionTable } from './session-table'

export const createViewModel = createRegistrationsViewModel

/** What the desk has filtered and folded away; it finds that again when it comes back. */
const keptOf = keptByCompetition(() => ({
  session: undefined as number | undefined,
  query: '',
  folded: new Set<number>(),
}))

/**
 * Draws the chips and one panel per session from the roster. Panels of sessions that are not
 * chosen, and the bodies of folded ones, are hidden rather than left out, so that `bind` finds a
 * place for each table.
 */
function renderSessions({ state: { roster }, i18n, tournamentId }: RegistrationsViewModel): Html {
  const { t } = i18n
  const kept = keptOf(tournamentId)
  const label = (n: number) => sessionLabel(n, i18n)
  const nameOf = (session: number, name: string) => ownSessionName(session, name, label(session))
  // The chip for all sessions has an undefined session and so an empty `data-chip`. `??` rather
  // than `||` matters here: session 0 must be written as "0" to stay distinct from it.
  const chip = (session: number | undefined, label: string, name: string, count: number) => html`
    <button class="mw-chip" type="button" data-chip="${session ?? ''}" aria-pressed="${String(kept.session === session)}" title="${name}">${label} <span class="mw-muted">${count}</span></button>`
  const all = sum(roster.map(({ archers }) => archers.length))
  // Whoever has lost his session needs another one.
  const lostFirst = roster.toSorted((one, other) => Number(one.session > 0) - Number(other.session > 0))
  return html`
    ${
      roster.length > 1 &&
      html`
        <div class="mw-row registrations-sessions" role="group" aria-label="${t('registrations.filters.label', 'Filters')}">
          ${chip(undefined, t('registrations.allSessions', 'All sessions'), '', all)}
          ${lostFirst.map(({ session, name, archers }) => chip(session, label(session), nameOf(session, name), archers.length))}
        </div>`
    }
    ${lostFirst.map(({ session, name }) => {
      const isFolded = kept.folded.has(session)
      return html`
        <section class="mw-card mw-card--flush registrations-panel" data-key="panel-${session}" ${![undefined, session].includes(kept.session) && html`hidden`}>
          <h3>
            <button class="registrations-panel__head" type="button" data-fold="${session}" aria-expanded="${String(!isFolded)}">${[label(session), nameOf(session, name)].filter(Boolean).join(' · ')}</button>
          </h3>
          <div ${isFolded && html`hidden`}>
            ${
              !session &&
              html`<p class="mw-muted registrations-lost">${t('registrations.lost', 'Their session was deleted. Open somebody to register him in another one, or move several at once:')} <a href="#/participants">${t('participants.title', 'Participant tools')}</a></p>`
            }
            <div data-role="session-${session}" data-kept></div>
          </div>
        </section>`
    })}
    ${
      !roster.length &&
      emptyState({
        icon: renderIcon('registrations'),
        level: 3,
        title: t('registrations.noSessions', 'No sessions found in the current tournament.'),
        action: html`<a class="mw-btn mw-btn--primary" href="#/tournament?view=planning">${t('registrations.planSessions', 'Plan the sessions')}</a>`,
      })
    }`
}

export function render(vm: RegistrationsViewModel): Html {
  const { t } = vm.i18n
  const search = t('registrations.searchPlaceholder', 'Search an archer by name or license number…')
  const filter = t('registrations.filterPlaceholder', 'Filter registered archers…')
  return competitionPage(
    vm,
    {
      title: t('registrations.title', 'Registrations'),
      phase: 'participant',
      actions:
        vm.may(registrationImportOperations.commitImportRegistrations) &&
        html`<button class="mw-btn mw-btn--secondary registrations-import-button" type="button" data-role="import" data-lock-write>${icon(uploadIcon)}${t('registrations.import.open', 'Import')}</button>`,
      look: 'mw-page--wide registrations',
    },
    html`
      <div class="mw-screen-controls">
        <label class="mw-search registrations-search">
          ${icon(searchIcon)}
          <input class="mw-input" role="combobox" aria-autocomplete="list" aria-expanded="false" name="archer" aria-label="${search}" placeholder="${search}"
            autocomplete="off" autocapitalize="none" spellcheck="false" enterkeyhint="search" data-lock-write>
        </label>
      </div>
      <div class="mw-toolbar">
        <h2 class="registrations-heading">${t('registrations.registeredArchers', 'Registered archers')}</h2>
        <label class="mw-search registrations-filter">
          ${icon(filterIcon)}
          <input class="mw-input" type="search" data-role="filter" aria-label="${filter}" placeholder="${filter}" value="${keptOf(vm.tournamentId).query}">
        </label>
      </div>
      <div class="mw-stack" data-role="sessions">${renderSessions(vm)}</div>
      <div data-role="none-found"></div>`,
  )
}

/**
 * What is remembered of a drawn table, to tell on the next draw whether it still fits. `archers`
 * and `badges` are compared by identity, so a change made inside the same object would go
 * unnoticed.
 */
interface DrawnTable {
  place: HTMLElement
  table: ReturnType<typeof createSessionTable>
  archers: SessionRegistrations
  badges: object
}

export function bind(container: HTMLElement, vm: RegistrationsViewModel) {
  /** Each with what it shows. */
  const tables = new Map<number, DrawnTable>()
  const search = container.querySelector<HTMLInputElement>('[name=archer]')!
  const kept = keptOf(vm.tournamentId)

  /** Goes on with the next in the queue. */
  function goOn() {
    // Devices with a touch screen alone are left out, since focusing the field there would bring
    // up the keyboard over the page.
    if (matchMedia('(hover: hover)').matches) search.focus()
  }
  // Passing undefined as the session falls back to the chosen one, read at the time of the call.
  const open = (archerCode: string, session = kept.session, isByLicence = false) =>
    openArcher(vm, archerCode, goOn, session, isByLicence)

  /** A search shows the sessions in which it finds somebody, and says once that there is none. */
  function showFound() {
    const isSearch = kept.query.trim() !== ''
    // The chosen session limits the search as well: with session 2 chosen, a match in session 1
    // doesn't count, and the message that nothing was found appears.
    const listed = [...tables].filter(([session]) => [undefined, session].includes(kept.session))
    for (const [, { place, table }] of listed) {
      place.closest<HTMLElement>('.registrations-panel')!.hidden = isSearch && !table.count()
    }
    // `every` is true for an empty list, so without the length check a competition without
    // sessions would show this message beside its own empty state.
    const isNoneFound = isSearch && listed.length > 0 && listed.every(([, { table }]) => !table.count())
    const title = vm.i18n.t('table.noneFound', 'Nothing matches the search.')
    redraw(
      find(container, 'none-found'),
      html`${isNoneFound && emptyState({ icon: icon(searchIcon), level: 3, title })}`,
    )
  }

  // Brings the page in line with the state and can be called repeatedly. The panels are redrawn
  // first, because the tables need their places; then missing tables are created and outdated ones
  // redrawn, and the search is applied last, when the tables can be counted.
  function draw() {
    const { registrations, clubBadges: badges } = vm!.state
    // The session that was chosen may be gone.
    if (!registrations.some(({ session }) => session === kept.session)) kept.session = undefined
    // This sets `hidden` on the panels from the chosen session alone; `showFound` at the end hides
    // those without a match again.
    redraw(find(container, 'sessions'), renderSessions(vm!))
    for (const archers of registrations) {
      const { session } = archers
      const place = find(container, `session-${session}`)
      const known = tables.get(session)
      // A table belongs to the element it was created in. If the place is new or was replaced, a
      // fresh table is made with the current query; otherwise the existing one is kept.
      if (known?.place !== place) {
        const table = createSessionTable(place, vm!, {
          session,
          query: kept.query,
          open: ({ EnCode }) => open(EnCode, session),
        })
        tables.set(session, { place, table, archers, badges })
      } else if (known.archers !== archers || known.badges !== badges) {
        // The new references are stored before the redraw, so that the next call with the same
        // data skips this table.
        Object.assign(known, { archers, badges })
        known.table.redraw()
      }
    }
    showFound()
  }

  bindScreenControls(container)
  // The callback answers with the one option that is a known archer, leaving entries for newcomers
  // aside. With two or more known archers, or none, it answers undefined, so no guess is made
  // between people.
  bindComboboxes(container, vm.i18n, { archer: vm.findArchers }, (options) => {
    const [found, ...others] = options.filter(({ value }) => newArcherIn(value) === undefined)
    return others.length ? undefined : found
  })
  // Keeps what was entered by hand, because the choice carries only the option's value and the
  // field is emptied before the two are compared.
  let typed = ''
  on(container, 'input', '[name=archer]', ({ value }) => {
    typed = value
  })
  // The field is cleared before anything is opened, so the next archer can be searched for
  // straight away.
  on(container, 'change', '[name=archer]', async (input) => {
    const chosen = chosenIn(input)
    if (!chosen) return
    input.value = ''
    const newcomer = newArcherIn(chosen.value)
    // An undefined newcomer means the option is a known archer. The comparison with undefined is
    // deliberate, as an empty string would still be a newcomer. The last argument is true when the
    // typed text, trimmed and folded, equals the archer's code, and false when he was found by
    // name.
    if (newcomer === undefined) return open(chosen.value, undefined, folded(typed.trim()) === folded(chosen.value))
    const card = await askForNewArcher(vm, newcomer)
    // Giving up the form yields null, and then nothing opens.
    if (card) openArcherCard(vm, card, goOn, kept.session)
  })
  // Reads `kept.query` when it runs rather than taking it as an argument, so a delayed call
  // searches for the latest text. The panels are updated after the tables, whose counts they
  // depend on.
  const filterLater = afterPaint(() => {
    for (const { table } of tables.values()) table.search(kept.query)
    showFound()
  })
  on(container, 'input', '[data-role=filter]', ({ value }) => {
    kept.query = value
    filterLater()
  })
  on<HTMLElement>(container, 'click', '[data-badge]', ({ dataset: { badge: clubCode = '' } }) => {
    // The badge carries just the club code, so the name comes from the first archer of that club;
    // without one it stays empty.
    const [row] = vm.state.roster.flatMap(({ archers }) => archers).filter((archer) => archer.clubCode === clubCode)
    openClubBadge(vm, { clubCode, clubName: row?.clubName || row?.clubShortName || '' })
  })
  on(container, 'click', '[data-chip]', ({ dataset }) => {
    // Dataset values are strings, so "0" is truthy and becomes session 0, while the empty string
    // of the chip for all sessions becomes undefined.
    kept.session = dataset.chip ? Number(dataset.chip) : undefined
    draw()
  })
  on(container, 'click', '[data-fold]', ({ dataset }) => {
    const session = Number(dataset.fold)
    // `delete` answers whether the session was in the set, which makes this a toggle: a folded
    // session is unfolded, and one that was open is added.
    if (!kept.folded.delete(session)) kept.folded.add(session)
    draw()
  })
  // The first draw creates the tables; later changes of the view model reach the same function
  // through `onChange`.
  draw()
  vm.onChange(container, draw)
  vm.follow(container)
  vm.loadClubBadges()

  on(container, 'click', '[data-role=import]', () => openImportDialog(vm))
  // `menu` is declared just below and used inside a function, which is fine as long as that
  // function runs later. `inscriptions.start` therefore has to stay after the menu's creation.
  const inscriptions = createInscriptionsSync(vm, { drawMenu: () => menu.render() })
  const menu = createFeatureActionsMenu({
    i18n: vm.i18n,
    // The items are made by a function, so visibility, the running state of the synchronisation
    // and the chosen session are read anew when it is called.
    getItems: () => [
      inscriptions.item(),
      {
        id: 'import',
        label: vm.i18n.t('registrations.import.title', 'Import participants file'),
        icon: uploadIcon,
        hidden: !vm.may(registrationImportOperations.commitImportRegistrations),
        handler: () => openImportDialog(vm),
      },
      {
        id: 'sync-club-badges',
        label: vm.i18n.t('registration.actions.syncClubBadges', 'Sync club badges'),
        icon: badgeIcon,
        hidden: !vm.hasClubLogos || !vm.may(clubBadgeOperations.syncClubBadges),
        // With no session chosen, 0 is passed.
        handler: () => openClubBadgeSync(vm, kept.session ?? 0),
      },
      {
        id: 'export-csv',
        label: vm.i18n.t('registrations.exportCsv', 'Export the participants (CSV)'),
        icon: downloadIcon,
        handler: () => exportParticipantsCsv(vm),
      },
      printedLists(vm, kept.session ?? 0),
    ],
  })
  inscriptions.start(container)
  // Actions that an address can ask for on arrival. They are looked up at the very end, when the
  // search field, dialogs and menu are ready to be used.
  const actions: Record<string, () => void> = {
    add: () => search.focus(),
    import: () => openImportDialog(vm),
    'export-csv': () => exportParticipantsCsv(vm),
    'print-lists': () => menu.open(),
  }
  // A name that is not in the table gives undefined, and the optional call then does nothing.
  actions[takeAction()]?.()
}
