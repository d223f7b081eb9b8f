/*
 * Builds the list of dialogs offered around the bracket of one event. Each candidate is paired
 * with a condition, and only those whose condition holds are returned; a dialog is opened when its
 * open function is called, not before.
 */
import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { operations } from '../../core/engine/operations/domains'
import type { FinalsViewModel } from './finals.vm'
import { openFormats } from './set-up/formats-dialog'
import { openLineups } from './set-up/lineups-dialog'
import { openSchedule } from './set-up/schedule-dialog'

interface OrganisationTool {
  id: string
  label: string
  /** Opens its dialog; the screen reads the event again once that is done. */
  open: () => Promise<unknown>
}

/** What is organised around an event's bracket, each in a dialog of its own. */
export function organisationTools(vm: FinalsViewModel, detail: BracketDetail): OrganisationTool[] {
  const { t } = vm.i18n
  const { saveSettings, saveSchedule } = vm.operations()
  // Decides on the line-ups alone, which also need a team event and the right to substitute. The
  // other two tools depend only on permission and are offered before the draw as well.
  const isDrawn = detail.event.EvShootOff === 1
  const tools = [
    {
      id: 'formats',
      label: t('finals.setup.settingsTitle', 'Format and layout'),
      open: () => openFormats(vm, detail),
      isOffered: vm.may(saveSettings),
    },
    {
      id: 'schedule',
      label: t('finals.setup.scheduleTitle', 'Targets and times'),
      open: () => openSchedule(vm, detail),
      isOffered: vm.may(saveSchedule),
    },
    {
      id: 'lineups',
      label: t('finals.setup.lineupsTitle', 'Team line-ups'),
      open: () => openLineups(vm, detail),
      isOffered: isDrawn && detail.team && vm.may(operations.teamBrackets.substitute),
    },
  ]
  // Keeps the order above, and gives an empty list when nothing is permitted.
  return tools.filter(({ isOffered }) => isOffered)
}
