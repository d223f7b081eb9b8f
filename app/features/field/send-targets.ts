/*
 * Builds one entry of the actions menu and the dialog behind it, which sends the target
 * assignments of a session to an online registration service. The entry stays hidden until start
 * has read a stored sync code, after which the menu is drawn again. Entry, dialog and start share
 * that code in one variable, which a successful push replaces.
 */
import type { ActionItem } from '../../core/ui/actions-menu/action-items'
import { textField } from '../../core/ui/form/fields'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { FieldViewModel } from './field.vm'
import { targetsToPush } from './pushed-targets'

/** Tells archers on the online registration service where they shoot, where the competition is linked to it. */
export function createTargetsPush(vm: FieldViewModel, { drawMenu }: { drawMenu: () => void }) {
  const { i18n, inscriptionsSync, tournamentId, toastService } = vm
  const { t } = i18n
  let syncCode = ''

  async function open() {
    const title = t('field.inscriptions.title', 'Send targets to Marwen Inscriptions')
    const sent = await openFormDialog({
      i18n,
      title,
      values: { syncCode },
      fields: (form) =>
        textField(form, 'syncCode', t('field.inscriptions.codeLabel', 'Sync code'), {
          type: 'password',
          required: true,
          hint: t(
            'field.inscriptions.subtitle',
            'Target assignments of the selected session will be pushed to the competition matching this sync code.',
          ),
        }),
      saveLabel: t('field.inscriptions.send', 'Send targets'),
      async save(values) {
        // Archers are asked for on saving, not on opening, so the push takes the session selected
        // at that moment. An empty list throws before the service is called or a code is stored.
        const items = targetsToPush(await vm.readAllArchers(), vm.state.field.session.order)
        if (!items.length)
          throw new Error(t('field.inscriptions.noArchers', 'No archers with a licence in this session.'))
        const answer = await inscriptionsSync.pushTargets(values.syncCode, items)
        // Remembered only once the push has gone through, so a code that failed neither fills the
        // next dialog nor gets stored.
        syncCode = values.syncCode
        await inscriptionsSync.storeSyncCode(tournamentId, syncCode)
        return answer
      },
    })
    if (!sent) return
    const { updated, notFound } = sent
    toastService.success(
      title,
      notFound
        ? t(
            'field.inscriptions.sentPartial',
            { updated, notFound },
            '{updated} {updated|assignment|assignments} sent, {notFound} {notFound|archer|archers} not matched.',
          )
        : t('field.inscriptions.sent', { updated }, '{updated} {updated|assignment|assignments} sent.'),
    )
  }

  return {
    item: (): ActionItem => ({
      id: 'push-targets-inscriptions',
      label: t('field.actions.pushTargetsInscriptions', 'Send targets to Marwen Inscriptions'),
      hidden: !syncCode,
      handler: open,
    }),

    async start() {
      // Who may not read the code works without.
      syncCode = await inscriptionsSync.getStoredSyncCode(tournamentId).catch(() => '')
      // The menu may have been drawn without the entry while the code was being read.
      if (syncCode) drawMenu()
    },
  }
}
