/*
 * Opens the drawer of one device and the dialog that puts a device on a target. Both work on the
 * shared view model: requests go through vm.change, and the drawer looks its device up again by id
 * whenever it draws. Buttons in the drawer carry a data-role that the click handlers match, so
 * markup and handlers have to agree on those words. The dialog answers the id of the assigned
 * device, which decides whether the drawer opens after an empty target is filled.
 */
import { deviceOperations } from '../../core/engine/devices/devices.operations'
import { failureText } from '../../core/i18n/failures'
import { on } from '../../core/ui/dom'
import { numberField, selectField, textField } from '../../core/ui/form/fields'
import { fieldErrors } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openDrawer } from '../../core/ui/modal/drawer'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { devicePlace, type WatchedDevice } from './device-states'
import { batteryText, progressText, sessionText, statusPill, timeText, warningText } from './device-texts'
import type { DevicesViewModel } from './devices.vm'
import { openGroups } from './groups-panel'
import { scanDevice } from './scan-device'

const GROUPS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']

interface Place {
  /**
   * Null while the number field is empty.
   */
  target: number | null
  group: string
  deviceCode: string
}

/** Puts a device on a target: the given one, or whichever has the code that is typed. Answers which one. */
function openAssignment(
  vm: DevicesViewModel,
  { target, session, device }: { target: number | null; session?: number; device?: WatchedDevice },
) {
  // Called with a session for an empty target, or with a device to move it; the device, if given,
  // changes the title, the labels and whether a code is required.
  const { i18n, toastService, service } = vm
  const { t } = i18n
  const { groups, sessions } = vm.state.monitor
  // Undefined when the letter has no group yet.
  const scoredBy = (letter: string) => groups.find((group) => group.letter === letter)?.session
  // What a device scores follows from its group.
  const fitting =
    groups.find((group) => group.session === session)?.letter ?? GROUPS.find((letter) => !scoredBy(letter))
  // Letters without a known session are offered too, with the bare letter as their label.
  const choices = GROUPS.map((letter) => {
    const scored = sessions.find((known) => known.session === scoredBy(letter))
    return { value: letter, label: scored ? `${letter} · ${sessionText(scored, i18n)}` : letter }
  })
  /** Why the device would not score the target as it stands there. */
  function renderGap(group: string) {
    // The warning appears only if the caller named a session and the chosen group scores another
    // one or none. With A scoring session 1 and the target in session 2, choosing A gives the
    // first text; choosing a letter that scores nothing gives the second.
    const scored = scoredBy(group)
    if (!session || scored === session) return false
    const text = scored
      ? t(
          'devices.drawer.otherSession',
          { group, scored, session },
          'Group {group} scores session {scored}, and these archers shoot in session {session}.',
        )
      : t(
          'devices.drawer.freeGroup',
          { group, session },
          'Nothing is chosen yet for group {group}: have it score session {session} afterwards.',
        )
    return html`<p class="mw-alert mw-alert--warning">${text}</p>`
  }
  // A device keeps its own group. Otherwise, with A scoring session 1 and B session 2, session 2
  // suggests B and session 3 suggests C, the first letter without a session. A is the last resort
  // when no letter fits.
  const values: Place = { target, group: device?.group ?? fitting ?? 'A', deviceCode: '' }
  return openFormDialog<Place, string>({
    i18n,
    title: device
      ? t('devices.drawer.reassignTitle', { code: device.deviceCode ?? device.id }, 'Reassign {code}')
      : t('devices.drawer.assignTitle', 'Assign a device'),
    values,
    // The target is filled in already.
    startIn: target ? '.mw-field:has([name=deviceCode])' : undefined,
    // The gap text is computed from the group in the form's current values, not from the one
    // suggested at the start.
    fields: (form) => html`
      <div class="mw-fields">
        ${numberField(form, 'target', t('devices.drawer.targetField', 'Target'), { required: true, min: 1 })}
        ${selectField(form, 'group', t('devices.drawer.group', 'Group'), { choices })}
      </div>
      ${renderGap(form.values.group)}
      ${textField(
        form,
        'deviceCode',
        device
          ? t('devices.drawer.confirmCode', 'Confirm via device code (optional)')
          : t('devices.drawer.deviceCode', 'Device code'),
        {
          required: !device,
          attributes: html`maxlength="4" autocapitalize="characters" placeholder="${t('devices.drawer.deviceCodePlaceholder', 'e.g. 7HXQ')}"`,
        },
      )}
      <button class="mw-btn mw-btn--secondary" type="button" data-role="scan">${t('devices.drawer.scan', 'Scan a device')}</button>`,
    listen(dialog) {
      on(dialog, 'click', '[data-role=scan]', async () => {
        const code = await scanDevice(i18n)
        // A scan that yields no code leaves the field as it was.
        if (!code) return
        const field = dialog.querySelector<HTMLInputElement>('[name=deviceCode]')!
        field.value = code
        // Setting a value from code fires no event, so one is sent by hand for listeners on the
        // form to learn of the code. It bubbles to reach those placed higher up.
        field.dispatchEvent(new Event('input', { bubbles: true }))
      })
    },
    saveLabel: device
      ? t('devices.drawer.confirmReassign', 'Confirm')
      : t('devices.drawer.confirmAssign', 'Assign to this target'),
    async save({ target, group, deviceCode }) {
      // Typed codes are compared without regard to case or outer spaces, so ' 7hxq ' matches 7HXQ.
      const code = deviceCode.trim().toUpperCase()
      // The store would move whichever device has the code.
      if (device && code && code !== device.deviceCode?.toUpperCase()) {
        // Raised before any request is sent. An empty code passes, as confirming is optional for a
        // known device.
        throw fieldErrors({
          deviceCode: t('devices.drawer.otherCode', 'This is the code of another device: nothing was changed.'),
        })
      }
      // Without a device the id is the word unassigned, and the code tells which one is meant. The
      // target is not null here, because the field is required.
      const { id } = await vm.change((competition) =>
        service.assign(device?.id ?? 'unassigned', { ...competition, target: target!, group, deviceCode: code }),
      )
      toastService.success(t('devices.feedback.assignSuccess', 'Device assigned.'))
      // This id becomes the answer of the dialog, which openEmptyTarget uses.
      return id
    },
  })
}

/** Puts a device on an empty target, and shows it as long as it cannot score there yet. */
export async function openEmptyTarget(vm: DevicesViewModel, session: number, target: number) {
  const id = await openAssignment(vm, { session, target })
  // The lookup comes after the dialog is done; an id that matches no watched device opens nothing.
  const device = vm.watched().devices.find((device) => device.id === id)
  // An active device whose group has a session needs no further step, so the drawer stays closed.
  if (device && (!device.active || !device.session)) openDevice(vm, device.id)
}

function renderDetails(device: WatchedDevice, { i18n, may }: DevicesViewModel): Html {
  const { t } = i18n
  // An empty value, such as the joined names of a device without archers, is shown as a dash.
  const lines = [
    [t('devices.drawer.archer', 'Archer / team'), device.listedNames.join(', ')],
    [t('devices.drawer.club', 'Club'), device.clubName],
    [t('devices.drawer.target', 'Assigned target'), devicePlace(device)],
    [t('devices.drawer.group', 'Group'), device.group],
    [
      t('devices.drawer.type', 'Type'),
      device.personal ? t('devices.table.personal', 'Personal (BYOD)') : t('devices.table.fleet', 'Fleet'),
    ],
    [t('devices.drawer.version', 'App version'), device.version],
    [t('devices.drawer.battery', 'Battery'), batteryText(device)],
    [t('devices.drawer.lastSeen', 'Last activity'), timeText(device.lastActivityAt, i18n)],
    [t('devices.drawer.progress', 'Progress'), progressText(device, i18n)],
  ]
  // The role must be one that openDevice listens for.
  const button = (role: string, label: string, look = 'secondary') =>
    html`<button class="mw-btn mw-btn--${look}" type="button" data-role="${role}">${label}</button>`
  // The permissions decide which buttons exist: without the right to assign, the whole stack of
  // actions is left out, and the groups button has a check of its own.
  return html`
    <p class="mw-row">
      ${statusPill(device, i18n)}
      ${device.warnings.map((warning) => html`<span class="mw-pill mw-pill--warning">${warningText(warning, i18n)}</span>`)}
    </p>
    ${
      !device.session &&
      html`
        <div class="mw-alert mw-alert--warning">
          <span>${t('devices.drawer.noSession', { group: device.group ?? '—' }, 'Nobody has chosen which session group {group} scores.')}</span>
          ${may(deviceOperations.setGroupSequence) && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="groups">${t('devices.actions.openGroups', 'Groups & sequences…')}</button>`}
        </div>`
    }
    <dl class="devices-facts">${lines.map(([label, value]) => html`<dt>${label}</dt><dd>${value || '—'}</dd>`)}</dl>
    ${
      may(deviceOperations.assign) &&
      html`
        <div class="mw-stack">
          ${button('active', device.active ? t('devices.drawer.deactivate', 'Disable device') : t('devices.drawer.activate', 'Enable device'), device.active ? 'secondary' : 'primary')}
          ${button('reassign', t('devices.drawer.reassign', 'Reassign target / group…'))}
          ${button('resend', t('devices.drawer.refreshConfig', 'Resend configuration'))}
          ${button('personal', device.personal ? t('devices.drawer.unmarkPersonal', 'Unmark as personal device') : t('devices.drawer.markPersonal', 'Mark as personal device (BYOD)'))}
          ${button('unpair', t('devices.drawer.unpair', 'Unpair this device'), 'danger')}
        </div>`
    }`
}

/** Shows one device, and what can be done with it. */
export function openDevice(vm: DevicesViewModel, id: string) {
  const { i18n, toastService, service } = vm
  const { t } = i18n
  // A function and not a value, because the watched list can change while the drawer is open.
  const device = () => vm.watched().devices.find((device) => device.id === id)
  const opened = device()
  if (!opened) return
  const drawer = openDrawer({
    i18n,
    title: t('devices.drawer.deviceTitle', { code: opened.deviceCode ?? opened.id }, 'Device {code}'),
    // Looks the device up on each draw, so a device that has gone is replaced by a short message
    // instead of stale details.
    content: () => {
      const current = device()
      return current
        ? renderDetails(current, vm)
        : html`<p>${t('devices.drawer.gone', 'This device has left the tournament.')}</p>`
    },
  })
  // Changes in the view model redraw the open drawer.
  vm.onChange(drawer.element, drawer.draw)

  // Each role maps to its request and the message for success. The keys equal the data-role of the
  // buttons, and the requests receive the competition from vm.change.
  const actions: Record<string, [(competition: { tournamentId: number }) => Promise<unknown>, string]> = {
    active: [
      (own) => service.toggleActive(id, own),
      t('devices.feedback.toggleActiveSuccess', 'Device status updated.'),
    ],
    personal: [
      (own) => service.togglePersonal(id, own),
      t('devices.feedback.togglePersonalSuccess', 'Device updated.'),
    ],
    resend: [
      (own) => service.refreshConfig(id, own),
      t('devices.feedback.refreshConfigSuccess', 'Configuration refresh requested.'),
    ],
    unpair: [(own) => service.toggleLink(id, own), t('devices.feedback.unpairSuccess', 'Device unpaired.')],
  }
  // Failures end here as a toast, so callers can go on after awaiting it. The drawer stays open
  // then, and after success as well, except for unpair.
  async function act(role: string) {
    const [work, done] = actions[role]!
    try {
      await vm.change(work)
      toastService.success(done)
      if (role === 'unpair') drawer.close()
    } catch (error) {
      toastService.error(failureText(error, i18n))
    }
  }
  for (const role of ['active', 'personal', 'resend'])
    on(drawer.element, 'click', `[data-role=${role}]`, async (button) => {
      // Marks the button as busy until act is done; since act catches a failed request, the mark
      // is removed in that case too.
      button.ariaBusy = 'true'
      await act(role)
      button.ariaBusy = null
    })
  // Kept out of the loop above because it asks for confirmation first; declining sends nothing.
  on(drawer.element, 'click', '[data-role=unpair]', async () => {
    const isConfirmed = await openConfirmDialog({
      i18n,
      title: t('devices.drawer.unpair', 'Unpair this device'),
      message: t(
        'devices.drawer.confirmUnpair',
        'Unpair this device from the tournament? It is switched off, and free for any other.',
      ),
      confirmLabel: t('devices.drawer.unpair', 'Unpair this device'),
      danger: true,
    })
    if (isConfirmed) await act('unpair')
  })
  on(drawer.element, 'click', '[data-role=groups]', () => openGroups(vm))
  on(drawer.element, 'click', '[data-role=reassign]', () => {
    // Uses the device as it is at the click, not as it was when the drawer opened. No session is
    // passed, so the dialog shows no warning about the group.
    const current = device()
    if (current) openAssignment(vm, { target: current.target, device: current })
  })
}
