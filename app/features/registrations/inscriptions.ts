/*
 * Runs the synchronisation of online registrations, from a menu item or a timer, and refreshes the
 * view model when something was written. `start` decides whether the item is offered and begins
 * the automatic runs. Both ways go through `run`, which shares one running flag with the menu
 * item.
 */
import onlineIcon from 'lucide-static/icons/cloud-download.svg?raw'
import { phaseNamed } from '../../core/engine/locks/locks'
import { onlineRegistrationOperations } from '../../core/engine/registrations/online-registrations.operations'
import type { ActionItem } from '../../core/ui/actions-menu/action-items'
import { runInscriptionsParticipantsSync } from '../../core/ui/inscriptions-sync/sync-flow'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import type { RegistrationsViewModel } from './registrations.vm'

const MINUTE = 60_000

/** Brings in online registrations, by hand and by itself, where the competition is linked to their service. */
export function createInscriptionsSync(vm: RegistrationsViewModel, { drawMenu }: { drawMenu: () => void }) {
  const { i18n, toastService, participantsSync: syncService, settingsService, tournamentId } = vm
  let isOffered = false
  let isRunning = false

  const isLocked = () => lockedPhase(tournamentId, phaseNamed('participant'))

  /** One run at a time: another that begins meanwhile is dropped. */
  async function run(isAutomatic = false) {
    // The lock is checked again here because a timer reaches this line without passing the
    // disabled menu item.
    if (isRunning || isLocked()) return
    isRunning = true
    drawMenu()
    const isWritten = await runInscriptionsParticipantsSync({
      i18n,
      toastService,
      syncService,
      tournamentId,
      isAutomatic,
    })
    isRunning = false
    drawMenu()
    if (isWritten) await vm.refresh()
  }

  /** Runs now and at every interval, as long as the screen is shown. */
  function repeat(screen: Element) {
    // The settings are read once, so a changed interval counts from the next `start`. An interval
    // of 5 minutes gives 5 * 60 000 = 300 000 ms.
    const { inscriptionsAutoSync, inscriptionsAutoSyncIntervalMinutes: minutes } = settingsService.getSettings()
    if (!inscriptionsAutoSync) return
    // Nothing else stops the timer: the first tick after the screen has left the document clears
    // it.
    const timer = setInterval(() => {
      if (screen.isConnected) run(true)
      else clearInterval(timer)
    }, minutes * MINUTE)
    run(true)
  }

  return {
    item: (): ActionItem => ({
      id: 'sync-inscriptions',
      icon: onlineIcon,
      label: i18n.t('registration.actions.syncInscriptions', 'Sync with Marwen Inscriptions'),
      hidden: !isOffered,
      disabled: isRunning || isLocked(),
      handler: () => run(),
    }),

    async start(screen: Element) {
      if (!vm.may(onlineRegistrationOperations.importOnline)) return
      isOffered = await syncService.hasValidatedToken(tournamentId)
      // The screen may have been left while the token was being checked; no timer must start for
      // it then.
      if (!isOffered || !screen.isConnected) return
      drawMenu()
      repeat(screen)
    },
  }
}
