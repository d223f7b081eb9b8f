/*
 * Builds the menu of further commands for the field screen and carries out two of them: placing
 * archers automatically and saving the field plan. Placing refreshes the field, works out the
 * moves, asks the user where places would be lost, and hands the moves to vm.change. Saving
 * derives the plan from the shown targets, sends it together with the former one, and refreshes
 * afterwards. Both report their outcome in toasts. The PDF export and the push entry are passed on
 * to others.
 */
import sendIcon from 'lucide-static/icons/cloud-upload.svg?raw'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import saveIcon from 'lucide-static/icons/save.svg?raw'
import shuffleIcon from 'lucide-static/icons/shuffle.svg?raw'
import { type AssignmentMode, preferredOptions } from '../../core/engine/field/assignment-options'
import { placeAutomatically } from '../../core/engine/field/automatic-placement'
import { generateFopPlan, type PlanMode } from '../../core/engine/field/field-of-play'
import { sessionOperations } from '../../core/engine/sessions/sessions.operations'
import type { ActionEntry, ActionItem } from '../../core/ui/actions-menu/action-items'
import { openChoiceDialog, openConfirmDialog } from '../../core/ui/modal/dialogs'
import { placeAll, placeThese } from './changes'
import type { FieldViewModel } from './field.vm'
import { dataLocked } from './field-texts'
import { countField } from './shown'
import { placesForWaiting } from './waiting-places'

/**
 * Asks whoever has placed archers before what is to become of them: somebody who comes late needs a place, while all others
 * have their cards in hand. Nothing where he gives it up.
 */
async function askWhomToPlace({ i18n }: FieldViewModel, { placed, waiting }: { placed: number; waiting: number }) {
  const { t } = i18n
  const confirmLabel = t('field.autoAssign.confirmAction', 'Place everyone anew')
  const message = t(
    'field.autoAssign.confirm',
    { count: placed },
    '{count} {count|archer already has|archers already have} a place in this session. Everybody gets a new one.',
  )
  const title = t('field.autoAssign.confirmTitle', 'Place everyone anew?')
  // With nobody waiting there is only one thing to do, so a yes or no is enough. A refusal becomes
  // null, which assignAll takes as giving up.
  if (!waiting) {
    return (await openConfirmDialog({ i18n, title, message, confirmLabel, danger: true })) ? 'all' : null
  }
  // With 40 placed and 2 waiting, the user can keep the 40 where they are or move everybody. The
  // second choice reuses the texts of the plain confirmation.
  return openChoiceDialog<'waiting' | 'all'>({
    i18n,
    title,
    choices: [
      {
        value: 'waiting',
        label: t('field.autoAssign.waiting', 'Place only those who wait'),
        description: t('field.autoAssign.othersStay', 'Everybody else keeps the same place.'),
      },
      { value: 'all', label: confirmLabel, description: message },
    ],
  })
}

/** Places the whole session anew, or only those who wait. */
export async function assignAll(vm: FieldViewModel, mode: AssignmentMode) {
  const { i18n, toastService, tournamentId } = vm
  const { t } = i18n
  // The settings do not depend on the field, so both are fetched at once. The board must be read
  // after this line, or the moves would start from places that the refresh has replaced.
  const [settings] = await Promise.all([vm.settingsService.read(), vm.refresh()])
  const { board } = vm.state.field
  const counts = countField(vm.state.field)
  const { placed } = counts
  // Worked out before any question, as its length tells whether a new placement would change
  // anything. Archers who already stand where they would be put are not among these moves.
  const everybody = placeAll(board, placeAutomatically(tournamentId, board, mode, preferredOptions(settings)))
  // Asked only if somebody has a place and somebody would move. In an empty session, or where the
  // result would be the same, it goes on without a dialog.
  const whom = placed && everybody.length ? await askWhomToPlace(vm, counts) : 'all'
  if (!whom) return
  // placeThese leaves out whoever is not in the map, so those who have a place keep it. placeAll
  // would instead send everybody without a found place back to waiting.
  const moves = whom === 'all' ? everybody : placeThese(board, placesForWaiting(vm.state.field))
  // The chosen archer may be about to move, so the choice is dropped. This comes after the
  // question: whoever gives up there keeps his choice.
  vm.state.moves.chosen = null
  const isStored = await vm.change({ moves }, t('field.actions.autoAssignTargets', 'Auto assign archers'))
  // Counted again from the current field, since the figures in counts date from before the change.
  const { waiting } = countField(vm.state.field)
  // Archers left without a place come first. The other message needs somebody who had a place
  // before and an empty list of moves; where nobody had one, nothing is said.
  if (isStored && waiting) {
    toastService.warning(
      t(
        'field.autoAssign.left',
        { count: waiting },
        '{count} {count|archer|archers} found no place on the targets of this session.',
      ),
    )
  } else if (placed && !moves.length) {
    toastService.info(
      t('field.autoAssign.same', 'Everybody stands there already: the same archers always get the same places.'),
    )
  }
}

/** Saves what is shot where, as Ianseo's own field plan. */
async function savePlan(vm: FieldViewModel, mode: PlanMode) {
  const { i18n, toastService, sessionService, tournamentId } = vm
  const { targets, session, faceOf, board } = vm.state.field
  // faceOf goes along with the mode, so the generated plan can take account of the faces the
  // archers shoot at.
  const { diTargets } = generateFopPlan(targets, { mode, faceOf })
  try {
    // "was" holds the plan the board had when it was read, beside the new one that is to replace
    // it.
    await sessionService.saveSessionFop(tournamentId, session.order, {
      diTargets,
      mode,
      was: { diTargets: board.diTargets },
    })
    toastService.success(i18n.t('field.fop.saved', 'Field plan saved.'))
  } catch (error) {
    toastService.error(error as Error)
  }
  // Stands behind the catch, so the field is refreshed after a failure too.
  await vm.refresh()
}

/** The further commands of the screen, as its menu in the header shows them. */
export function fieldActions(vm: FieldViewModel, { push }: { push: ActionItem }): ActionEntry[] {
  // Targets and session are read when the menu is built. The PDF entries keep that session,
  // whereas assignAll and savePlan read the state when they run. The menu must therefore be built
  // anew after a change of session.
  const { t } = vm.i18n
  const { tournamentId } = vm
  const { targets, session } = vm.state.field
  // Needs the permission and at least one target with exactly one distance. Targets with no
  // distance or with two do not count, but one that fits is enough.
  const canSavePlan =
    vm.may(sessionOperations.saveSessionFop) && targets.some(({ plan }) => plan.distances.length === 1)
  const modes: [AssignmentMode, string][] = [
    ['random', t('field.autoAssign.random', 'Random')],
    ['grouped', t('field.autoAssign.grouped', 'Grouped (division/category)')],
    ['team', t('field.autoAssign.team', 'Team mode')],
  ]
  const layouts: [PlanMode, string][] = [
    ['standard', t('field.actions.saveFieldPlanAuto', 'Auto layout: distances and faces')],
    ['expert', t('field.actions.saveFieldPlanCustom', 'Custom layout: distances, categories and faces')],
  ]
  // Kept as constants so that the scope and the source retain their literal types for the export.
  // In the ids "single" turns into "current", as in "export-field-plan-current-auto".
  const plans = [
    ['single', 'auto', t('field.actions.exportCurrentAutoPlanPdf', 'Current session - auto layout')],
    ['single', 'custom', t('field.actions.exportCurrentCustomPlanPdf', 'Current session - custom layout')],
    ['all', 'auto', t('field.actions.exportAllAutoPlanPdf', 'All sessions - auto layout')],
    ['all', 'custom', t('field.actions.exportAllCustomPlanPdf', 'All sessions - custom layout')],
  ] as const
  // A lock is named in the label as well, so that the user learns why the entry is disabled. A
  // missing permission or unsuitable targets disable it without that addition.
  const isDataLocked = vm.isDataLocked()
  return [
    {
      id: 'auto-assign-targets',
      icon: shuffleIcon,
      label: t('field.actions.autoAssignTargets', 'Auto assign archers'),
      disabled: !vm.isOpen(),
      children: modes.map(([mode, label]) => ({
        id: `auto-assign-${mode}`,
        label,
        handler: () => assignAll(vm, mode),
      })),
    },
    {
      id: 'export-field-plan-pdf',
      icon: printIcon,
      label: t('field.actions.exportFieldPlanPdf', 'Generate field plan PDF'),
      children: plans.map(([sessionScope, sourceMode, label]) => ({
        id: `export-field-plan-${sessionScope === 'all' ? 'all' : 'current'}-${sourceMode}`,
        label,
        handler: () =>
          vm.pdfExportService.exportFieldOfPlay({ tournamentId, sessionId: session.order, sessionScope, sourceMode }),
      })),
    },
    {
      id: 'save-field-plan',
      icon: saveIcon,
      label: isDataLocked
        ? `${t('field.actions.saveFieldPlan', 'Save field plan')} · ${dataLocked(vm.i18n)}`
        : t('field.actions.saveFieldPlan', 'Save field plan'),
      disabled: isDataLocked || !canSavePlan,
      children: layouts.map(([mode, label]) => ({
        id: `save-field-plan-${mode}`,
        label,
        handler: () => savePlan(vm, mode),
      })),
    },
    { ...push, icon: sendIcon },
  ]
}
