import { groupBy } from '../../core/collections'
import { folded } from '../../core/db/folded'
import type { Operation } from '../../core/engine/operations/declare'
import type { SessionRegistrations } from '../../core/engine/registrations/registration'
import { registrationOperations } from '../../core/engine/registrations/registrations.operations'
import { createListeners } from '../../core/listeners'
import { sendPageEvent } from '../../core/page-events'
import type { ShownClubBadge } from '../../core/repositories/contracts'
import { normalizeSearchText, searchFor } from '../../core/search'
import { selectedTournamentOf } from '../../core/services/session.service'
import type { Option } from '../../core/ui/form/combobox'
import { keepCurrent } from '../../core/ui/keep-current'
import { loadLocks } from '../../core/ui/lock/lock-state'
import type { ServiceLocator } from '../../core/ui/services'
import { annotateRoster, archerName, unlessSame, withArcher } from './roster'

/** One letter finds half the licence base. */
const LEAST_SEARCHED = 2
/** As many of the licence base as a list shows. */
const MOST_FOUND = 30

/** Stands before what was typed, where that is nobody's licence. */
const NEW_ARCHER = 'new:'

/** What was typed for somebody who is in no list; undefined where somebody was found. */
export const newArcherIn = (chosen: string) =>
  chosen.startsWith(NEW_ARCHER) ? chosen.slice(NEW_ARCHER.length) : undefined

/** Answers nothing while no competition is selected. */
export async function createRegistrationsViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const saveService = locator.get('saveService')
  const tournamentService = locator.get('tournamentService')
  const featureAccessService = locator.get('featureAccessService')
  const repositories = locator.get('repositoryFactory')
  const registrationService = repositories.create('registration')
  const archersService = repositories.create('archers')
  const clubBadges = repositories.create('clubBadges')
  const tournamentId = selectedTournamentOf(await locator.get('sessionService').load())

  async function read() {
    const [{ tournament, sessions = [] }, registrations] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, 'sessions'),
      registrationService.getRegistrations(tournamentId, { brief: true }),
      // The first drawing already shows what is locked.
      loadLocks(tournamentId),
    ])
    return { tournament, registrations, targets: sessions.filter(({ SesType }) => SesType === 'Q') }
  }
  const first = tournamentId ? ((await saveService.latest(read)) ?? (await read())) : null
  if (!first?.tournament) return null

  /** The registrations as they are shown, by session and by archer. */
  function shownAs(registrations: SessionRegistrations[]) {
    const roster = annotateRoster(registrations)
    const archers = groupBy(
      roster.flatMap(({ archers }) => archers),
      ({ EnCode }) => folded(EnCode),
    )
    return { registrations, roster, archers }
  }

  const state = {
    ...first,
    tournament: first.tournament,
    ...shownAs(first.registrations),
    /** By the code of their clubs; they come after the archers. */
    clubBadges: {} as Record<string, ShownClubBadge>,
  }
  const listeners = createListeners()

  function draw() {
    listeners.tell()
  }

  function show(registrations: SessionRegistrations[]) {
    Object.assign(state, shownAs(registrations))
    draw()
  }

  function showCurrent({ tournament, registrations, targets }: Awaited<ReturnType<typeof read>>) {
    // Somebody has deleted the competition.
    if (!tournament) return void sendPageEvent('marwen:route-retry')
    Object.assign(state, { tournament, targets })
    show(unlessSame(state.registrations, registrations))
  }

  const registrationsOf = (archerCode: string) => state.archers.get(folded(archerCode)) ?? []

  const toastService = locator.get('toastService')
  const may = (operation: Operation) => featureAccessService.canAsk(operation, state.tournament.ToCode)

  return {
    i18n,
    toastService,
    saveService,
    settingsService: locator.get('settingsService'),
    participantsSync: locator.get('participantsSync'),
    pdfExportService: locator.get('pdfExportService'),
    registrationService,
    participantsService: repositories.create('participants'),
    importService: repositories.create('registrationImport'),
    clubBadges,
    /** Whether this installation knows where clubs have their logos. */
    hasClubLogos: locator.get('appConfig').clubLogosUrl !== '',
    tournamentId,
    state,

    /** Whether the user may do this with the competition; without it, its control is not drawn. */
    may,

    /** Says that a save goes on by itself. */
    tellWaiting: () =>
      toastService.info(
        i18n.t(
          'registrations.feedback.waiting',
          'Marwen does not answer. Your changes are kept, and saved as soon as it does.',
        ),
      ),

    draw,
    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },

    /** Shows what others register. */
    follow(screen: Element) {
      keepCurrent(screen, {
        saveService,
        read,
        show: showCurrent,
      })
    },

    registrationsOf,

    async loadClubBadges() {
      const { items, byClub } = await clubBadges.getClubBadges(tournamentId)
      // Most competitions have none, and a thousand rows take a while.
      if (!items.length && !Object.keys(state.clubBadges).length) return
      state.clubBadges = byClub
      draw()
    },

    /** Reads again what a change of many can have touched. */
    async refresh() {
      const current = await saveService.latest(read)
      if (current) showCurrent(current)
    },

    /** The divisions and classes of the competition's rules. */
    readCategories: () => tournamentService.getTournamentLists(tournamentId, 'divisions,classes'),

    /** Reads again what a change of one archer can have touched. */
    async refreshArcher(archerCode: string) {
      const question = { brief: true, archerCode }
      const own = await saveService.latest(() => registrationService.getRegistrations(tournamentId, question))
      if (own) show(withArcher(state.registrations, archerCode, own))
    },

    /** Who is meant by a part of a name or a licence: the registered archers first, then the licence base. */
    async findArchers(typed: string): Promise<Option[] | null> {
      if (typed.trim().length < LEAST_SEARCHED) return null
      const { t } = i18n
      const mayRegister = may(registrationOperations.upsertRegistration)
      const optionOf = (code: string, name: string, ...notes: string[]) => ({
        value: code,
        label: name,
        note: [code, ...notes].filter(Boolean).join(' · '),
      })
      const isMeant = searchFor(typed)
      const registered = [...state.archers.values()]
        .map(([row]) => row!)
        .filter((row) => isMeant(normalizeSearchText(`${archerName(row)} ${row.EnCode}`)))
        .map((row) =>
          optionOf(row.EnCode, archerName(row), row.clubShortName, t('registrations.registered', 'Registered')),
        )
      const { items } = await archersService.listArchers({ q: typed, limit: MOST_FOUND })
      // The base lists an archer once for each category of his licence.
      const others = new Map(
        items
          .filter(({ LueCode }) => !registrationsOf(LueCode).length)
          .map((row) => [
            row.LueCode,
            optionOf(
              row.LueCode,
              archerName({ EnFirstName: row.LueFamilyName, EnName: row.LueName }),
              row.LueCoShort || row.LueCoDescr,
            ),
          ]),
      )
      const newArcher = {
        value: NEW_ARCHER + typed,
        label: t('registrations.newArcher.offer', { name: typed.trim() }, 'New archer: {name}'),
        note: t('registrations.newArcher.offerNote', 'Without a licence, or not in the list yet'),
      }
      return [...registered, ...others.values(), ...(mayRegister ? [newArcher] : [])]
    },
  }
}
export type RegistrationsViewModel = NonNullable<Awaited<ReturnType<typeof createRegistrationsViewModel>>>
