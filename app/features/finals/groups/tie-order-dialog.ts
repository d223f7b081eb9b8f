/*
 * Loads the qualification ties of one finals group, shows a form with a choice of order per tied
 * archer, and stores the orders that were altered. The archer's id, as a string, names the form
 * field and also keys the starting values, so saving can compare the two directly. Without ties
 * the dialog never opens and a notice is shown instead.
 */
import type { FinalsGroup } from '../../../core/engine/finals/groups/finals-groups'
import { phaseNamed } from '../../../core/engine/locks/locks'
import { selectField } from '../../../core/ui/form/fields'
import { html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { FinalsViewModel } from '../finals.vm'

/** Gives archers who share a rank an order, in which the next draw of their group takes them. */
export async function openTieOrder(vm: FinalsViewModel, { code, label }: FinalsGroup) {
  const { i18n, tournamentId, toastService } = vm
  const { t } = i18n
  const service = vm.repositories.create('finals')
  const ties = await service.listTiedIndividuals(tournamentId, code)
  const action = t('finals.actions.shootoff', 'Arbitrate ties')
  if (!ties.length) {
    toastService.info(t('finals.shootoff.none', 'No qualification ties for this bracket.'))
    return
  }
  /** By archer; 0 where nothing is decided. */
  const before = Object.fromEntries(ties.flat().map(({ indId, shootOff }) => [String(indId), String(shootOff)]))

  await openFormDialog<Record<string, string>, boolean>({
    i18n,
    title: `${action} · ${label}`,
    lock: { i18n, tournamentId, phase: phaseNamed('individualFinals') },
    values: before,
    // One fieldset per tie. The choices run from 0 to the size of that tie, so three tied archers
    // each get 0, 1, 2 and 3, and the numbering starts again in the next tie.
    fields: (form) => html`
      <p class="mw-muted">${t('finals.shootoff.hint', 'These archers share the same qualification rank. Enter a shoot-off order (1 = best seed) to break the tie; leave at 0 if undecided.')}</p>
      ${ties.map(
        (tied) => html`
          <fieldset class="finals-format">
            <legend class="mw-card__title">${t('finals.shootoff.rank', { rank: tied[0]!.rank }, 'Rank {rank}')}</legend>
            <div class="mw-fields">
              ${tied.map(({ indId, listedName, entryCode }) =>
                selectField(form, String(indId), listedName || entryCode || `#${indId}`, {
                  choices: ['0', ...tied.map((_, index) => String(index + 1))].map((order) => ({
                    value: order,
                    label: order,
                  })),
                }),
              )}
            </div>
          </fieldset>`,
      )}`,
    saveLabel: t('finals.shootoff.save', 'Save arbitration'),
    async save(values) {
      // Both sides of the comparison are strings. With 7 and 9 starting at '0' and 7 set to '1',
      // the result is one decision, indId 7 with shootOff 1; archer 9 is not sent.
      const decisions = Object.entries(values)
        .filter(([id, order]) => order !== before[id])
        .map(([id, order]) => ({ indId: Number(id), shootOff: Number(order) }))
      // With no decisions the request is skipped, but the message below still appears. A rejected
      // request leaves the function before that message.
      if (decisions.length) await service.setIndividualShootOff(tournamentId, code, { decisions })
      toastService.success(t('finals.shootoff.saved', 'Shoot-off arbitration saved.'))
      return true
    },
  })
}
