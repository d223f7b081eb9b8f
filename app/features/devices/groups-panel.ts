/*
 * Opens a side panel with one card for each device group, where the user sets the session and
 * distance it scores, switches its group scoring or has its configuration sent again. openPanel
 * brings the drawer, the first read and the reread after an action; the code here supplies the
 * reading, the markup and the handlers. Choices not yet saved live in the form's selects, and a
 * handler finds its group through the data-group attribute around the element that fired.
 */
import { DISTANCES } from '../../core/engine/ranking/distances'
import { on } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { sessionText } from './device-texts'
import type { DevicesViewModel } from './devices.vm'
import { openPanel } from './panel'

/** What each group of devices scores. */
export async function openGroups(vm: DevicesViewModel) {
  const { i18n, service, tournamentId, state } = vm
  const { t } = i18n
  const own = { tournamentId }
  // A ToNumDist of 0 or none offers the whole list; a value of 2 offers its first two entries.
  const offered = DISTANCES.slice(0, state.tournament.ToNumDist || DISTANCES.length)
  /** With one that was chosen when the competition had more. */
  const distancesFor = (chosen: number | null) => [...new Set([...offered, ...(chosen ? [chosen] : [])])]
  // content runs again at each redraw, so distancesFor sees the distance that was read last. With
  // 1 and 2 offered and 4 stored, the select lists 1, 2 and 4; without the 4, no option would be
  // marked as selected.
  const panel = await openPanel(vm, {
    title: t('devices.groups.title', 'Groups & sequences'),
    read: () => service.listGroups(own),
    content: (groups) => html`
      <p class="mw-muted">${t('devices.groups.lead', 'Each group is a sub-fleet of devices sharing one departure/distance sequence.')}</p>
      ${
        !groups.length &&
        html`<p>${t('devices.groups.emptyBody', 'Groups appear here once at least one device is assigned to one.')}</p>`
      }
      ${groups.map(
        ({ index, letter, deviceCount, session, distance, grouping }) => html`
          <section class="mw-card" data-group="${index}" data-key="${index}">
            <header class="mw-card__header">
              <h3 class="mw-card__title">${t('devices.groups.groupLabel', { letter }, 'Group {letter}')}</h3>
              <span class="mw-muted">${t('devices.groups.deviceCount', { count: deviceCount }, '{count} device(s)')}</span>
            </header>
            <form class="mw-fields">
              <label class="mw-field">
                <span class="mw-field__label">${t('devices.groups.session', 'Session')}</span>
                <select class="mw-input" name="session">
                  <option value="0">—</option>
                  ${state.monitor.sessions.map((known) => html`<option value="${known.session}" ${known.session === session && html`selected`}>${sessionText(known, i18n)}</option>`)}
                </select>
              </label>
              <label class="mw-field">
                <span class="mw-field__label">${t('devices.groups.distance', 'Distance')}</span>
                <select class="mw-input" name="distance">
                  <option value="0">—</option>
                  ${distancesFor(distance).map((number) => html`<option ${number === distance && html`selected`}>${number}</option>`)}
                </select>
              </label>
            </form>
            <label class="mw-check"><input type="checkbox" name="grouping" ${grouping && html`checked`}>${t('devices.groups.grouping', 'Group scoring (shared end validation)')}</label>
            <div class="mw-row">
              <button class="mw-btn mw-btn--primary" type="button" data-role="save">${t('devices.groups.saveSequence', 'Save sequence')}</button>
              <button class="mw-btn mw-btn--ghost" type="button" data-role="resend">${t('devices.groups.resend', 'Resend configuration to this group')}</button>
            </div>
          </section>`,
      )}`,
  })
  // openPanel has already reported a failed first read and then gives nothing, so there is no
  // element to listen on.
  if (!panel) return
  // The assertion holds because the buttons and the checkbox are drawn inside the section that
  // carries data-group.
  const groupOf = (element: Element) => element.closest<HTMLElement>('[data-group]')!
  const indexOf = (element: Element) => Number(groupOf(element).dataset.group)
  on(panel.element, 'click', '[data-role=save]', (button) => {
    // The dash has the value 0. A distance option has no value attribute, so its text is what is
    // read: 3 on the screen becomes the number 3.
    const value = (name: string) => Number(groupOf(button).querySelector<HTMLSelectElement>(`[name=${name}]`)!.value)
    const session = value('session')
    // A session of 0 ends here before any request, while a distance of 0 is passed on to the
    // service.
    if (!session) return vm.toastService.warning(t('devices.groups.noSession', 'Choose a session first.'))
    const sequence = { session, distance: value('distance') }
    // The own inside the arrow is the one that vm.change hands over, not the constant above.
    panel.run(
      () => vm.change((own) => service.setGroupSequence(indexOf(button), { ...own, ...sequence })),
      t('devices.feedback.groupSequenceSuccess', 'Sequence updated for this group.'),
    )
  })
  // No text for success is given, so run stays silent unless the call fails; it redraws in either
  // case.
  on(panel.element, 'change', '[name=grouping]', (box) =>
    panel.run(() => service.setGroupGrouping(indexOf(box), { ...own, enabled: box.checked })),
  )
  on(panel.element, 'click', '[data-role=resend]', (button) =>
    panel.run(
      () => service.resendGroupConfig(indexOf(button), own),
      t('devices.feedback.resendGroupSuccess', 'Configuration resend requested for this group.'),
    ),
  )
}
