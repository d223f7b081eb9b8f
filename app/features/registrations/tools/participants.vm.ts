import { phaseNamed } from '../../../core/engine/locks/locks'
import { createListeners } from '../../../core/listeners'
import { keepCurrent } from '../../../core/ui/keep-current'
import type { ServiceLocator } from '../../../core/ui/services'
import { openArcher } from '../archer.view'
import { createRegistrationsViewModel } from '../registrations.vm'
import type { Registered } from '../roster'

/** The registrations as the desk knows them, and beside them what the checks look at. */
export async function createParticipantsViewModel(locator: ServiceLocator) {
  const vm = await createRegistrationsViewModel(locator)
  if (!vm) return null
  const { participantsService, saveService, tournamentId, state } = vm
  const read = () => participantsService.verificationRows(tournamentId)
  let entries = await read()

  const readers = createListeners()

  /** Reads all again, after a change made here. */
  async function refresh() {
    entries = (await saveService.latest(read)) ?? entries
    await vm!.refresh()
    readers.tell()
  }

  return {
    ...vm,
    refresh,
    lock: { i18n: vm.i18n, tournamentId, phase: phaseNamed('participant') },

    /** Calls the reader along with that, until the element has left the page: for what only one view shows. */
    onRefresh(element: Element, reader: () => unknown) {
      readers.add(element, reader)
    },

    /** What the checks look at. */
    entries: () => entries,

    /** All who shoot, also those who are in none of the competition's sessions. */
    participants: () => state.roster.flatMap(({ archers }) => archers).filter(({ EnAthlete }) => EnAthlete === 1),

    /** Calls the listener when there is something else to show, but not for what is typed on an archer's card. */
    onChange(element: Element, listener: () => void) {
      let shown = [state.roster, entries]
      vm.onChange(element, () => {
        const current = [state.roster, entries]
        const isSame = current.every((part, index) => part === shown[index])
        shown = current
        if (!isSame) listener()
      })
    },

    follow(screen: Element) {
      vm.follow(screen)
      keepCurrent(screen, {
        saveService,
        read,
        show(current) {
          entries = current
          vm.draw()
        },
      })
    },

    /** Shows an archer's card, where everything about him can be changed. */
    open: ({ EnCode }: Pick<Registered, 'EnCode'>) => openArcher(vm, EnCode, refresh),
  }
}
export type ParticipantsViewModel = NonNullable<Awaited<ReturnType<typeof createParticipantsViewModel>>>
