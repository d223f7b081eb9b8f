import type { Operation } from '../../core/engine/operations/declare'
import type { SessionRegistrations } from '../../core/engine/registrations/registration'
import { sendPageEvent } from '../../core/page-events'
import { isFound } from '../../core/search'
import { selectedTournamentOf } from '../../core/services/session.service'
import type { Option } from '../../core/ui/form/combobox'
import { keepCurrent } from '../../core/ui/keep-current'
import { loadLocks } from '../../core/ui/lock/lock-state'
import type { ServiceLocator } from '../../core/ui/services'
import { annotateRoster, archerName, isSameArcher, withArcher } from './roster'

/** One letter finds half the licence base. */
const LEAST_SEARCHED = 2

/** Answers nothing while no competition is selected. */
export async function createRegistrationsViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const saveService = locator.get('saveService')
  const tournamentService = locator.get('tournamentService')
  const featureAccessService = locator.get('featureAccessService')
  const repositories = locator.get('repositoryFactory')
  const registrationService = repositories.create('registration')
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

  const state = { ...first, tournament: first.tournament, roster: annotateRoster(first.registrations) }
  const listeners = new Map<() => void, Element>()

  function draw() {
    for (const [listener, element] of listeners) {
      if (element.isConnected) listener()
      else listeners.delete(listener)
    }
  }

  function show(registrations: SessionRegistrations[]) {
    Object.assign(state, { registrations, roster: annotateRoster(registrations) })
    draw()
  }

  const registrationsOf = (archerCode: string) =>
    state.roster.flatMap(({ archers }) => archers.filter(({ EnCode }) => isSameArcher(EnCode, archerCode)))

  return {
    i18n,
    toastService: locator.get('toastService'),
    saveService,
    registrationService,
    participantsService: repositories.create('participants'),
    tournamentId,
    state,

    /** Whether the user may do this with the competition; without it, its control is not drawn. */
    may: (operation: Operation) => featureAccessService.canAsk(operation, state.tournament.ToCode),

    draw,
    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.set(listener, element)
    },

    /** Shows what others register. */
    follow(screen: Element) {
      keepCurrent(screen, {
        saveService,
        read,
        show({ tournament, registrations, targets }) {
          // Somebody has deleted the competition.
          if (!tournament) return void sendPageEvent('marwen:route-retry')
          Object.assign(state, { tournament, targets })
          show(registrations)
        },
      })
    },

    registrationsOf,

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
      const registered = new Map<string, Option>()
      for (const { archers } of state.roster) {
        for (const row of archers) {
          if (registered.has(row.EnCode) || !isFound(typed, [archerName(row), row.EnCode])) continue
          const note = [row.EnCode, row.clubShortName, t('registrations.registered', 'Registered')]
          registered.set(row.EnCode, {
            value: row.EnCode,
            label: archerName(row),
            note: note.filter(Boolean).join(' · '),
          })
        }
      }
      const licensed = await tournamentService.searchJudges(tournamentId, { q: typed })
      const others = licensed.filter(({ license }) => !registrationsOf(license).length)
      return [
        ...registered.values(),
        ...others.map(({ license, displayName, countryName }) => ({
          value: license,
          label: displayName,
          note: [license, countryName].filter(Boolean).join(' · '),
        })),
      ]
    },
  }
}
export type RegistrationsViewModel = NonNullable<Awaited<ReturnType<typeof createRegistrationsViewModel>>>
