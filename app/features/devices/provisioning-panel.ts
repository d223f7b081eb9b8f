/*
 * Shows a form for the server connection and the device options, together with the two QR codes
 * that carry them to a device. The stored settings are read first and flattened into one set of
 * form values; saving splits them again into connection fields and the nested setup. The codes are
 * built from what was read, not from what is being typed. For that reason a successful save ends
 * by calling openProvisioning again, which reads afresh and opens a new dialog, until the user
 * leaves one without saving.
 */
import { SETUP_FLAGS } from '../../core/engine/devices/device-setup'
import { failureText } from '../../core/i18n/failures'
import type { Fields } from '../../core/records'
import { foldOut } from '../../core/ui/fold-out'
import { checkField, selectField, textField } from '../../core/ui/form/fields'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { createQrSvg } from '../../core/ui/qr'
import type { DevicesViewModel } from './devices.vm'

/** How devices find the server, what they ask for, and the codes by which they learn it. */
export async function openProvisioning(vm: DevicesViewModel): Promise<void> {
  const { i18n, service, tournamentId, toastService } = vm
  const { t } = i18n
  // On failure the handler reports the error and returns nothing, so stored is undefined and no
  // form opens with made-up values.
  const stored = await service.getProvisioning({ tournamentId }).catch((error) => {
    toastService.error(failureText(error, i18n))
  })
  if (!stored) return
  const { serverUrl, serverUrlPin, tournamentCode, setup, setupPayload } = stored
  // Truthy only when both the URL and the tournament code are set; otherwise the first code block
  // shows its hint in place of a QR code.
  const connection = serverUrl && tournamentCode
  // Empty parts are left out together with their separator: code ABC with PIN 1234 gives ABC|1234,
  // and without a PIN it is just ABC.
  const code = [tournamentCode, serverUrlPin].filter(Boolean).join('|')

  // Any falsy text, be it false, empty or null, shows the missing hint, so callers can pass the
  // result of an && chain directly.
  const codeBlock = (title: string, text: string | false | '' | null, missing: string) => html`
    <figure class="devices-code">
      <figcaption class="mw-field__label">${title}</figcaption>
      ${text ? createQrSvg(text, { cellSize: 4, margin: 3 }) : html`<p class="mw-muted">${missing}</p>`}
    </figure>`

  // The select compares strings, so askSignature becomes "0", "1" or "2" here; save turns it back
  // into a number.
  const values = {
    serverUrl,
    serverUrlPin,
    forceQrCodeScanning: stored.forceQrCodeScanning,
    usePersonalDevices: stored.usePersonalDevices,
    hideTotals: setup.hideTotals,
    askTotals: setup.askTotals,
    takeScorecardPhoto: setup.takeScorecardPhoto,
    spottingMode: setup.spottingMode,
    enableHaptics: setup.enableHaptics,
    askSignature: String(setup.askSignature),
    regexSignature: setup.regexSignature,
    settingsPinCode: setup.settingsPinCode,
  }
  // save resolves to true once the settings are stored, and that answer decides whether the dialog
  // is opened again.
  const isSaved = await openFormDialog<typeof values, boolean>({
    i18n,
    title: t('devices.provisioning.title', 'Provisioning'),
    values,
    // Built from the form's current values, which is how the field for accepted signature codes
    // can depend on askSignature: it is left out while that is "0".
    fields: (form) => html`
      <div class="devices-codes">
        ${codeBlock(
          t('devices.provisioning.qrTitle', 'Connection QR code'),
          connection && JSON.stringify({ u: serverUrl, c: code }),
          t('devices.provisioning.qrUnavailable', 'Set a server URL and save to preview the QR code.'),
        )}
        ${codeBlock(
          t('devices.options.qr', 'Set-up QR code (scan it from each device)'),
          setupPayload && JSON.stringify(setupPayload),
          t('devices.options.qrNone', 'Save the options to show the set-up QR code.'),
        )}
      </div>
      <div class="mw-fields">
        ${textField(form, 'serverUrl', t('devices.provisioning.serverUrl', 'Server URL'), { type: 'url', isWide: true })}
        ${textField(form, 'serverUrlPin', t('devices.provisioning.serverUrlPin', 'Access PIN (optional)'))}
      </div>
      ${checkField(form, 'forceQrCodeScanning', t('devices.provisioning.forceQr', 'Require a QR scan to confirm the target (no manual entry)'))}
      ${checkField(form, 'usePersonalDevices', t('devices.provisioning.usePersonal', 'Allow personal devices (BYOD)'))}
      ${foldOut(
        { id: 'device-options', title: t('devices.options.title', 'Device options'), isOpen: true },
        html`
          <div class="mw-stack">
            ${checkField(form, 'hideTotals', t('devices.options.hideTotals', 'Hide the totals on the device'))}
            ${checkField(form, 'askTotals', t('devices.options.askTotals', 'Ask for the paper score card totals'))}
            ${checkField(form, 'takeScorecardPhoto', t('devices.options.photo', 'Take a photo of the paper score card'))}
            ${checkField(form, 'spottingMode', t('devices.options.spotting', 'Spotting mode (arrow positions)'))}
            ${checkField(form, 'enableHaptics', t('devices.options.haptics', 'Vibrate on each arrow'))}
            <div class="mw-fields">
              ${selectField(form, 'askSignature', t('devices.options.signature', 'Signature on the device'), {
                choices: [
                  { value: '0', label: t('devices.options.signature0', 'No') },
                  { value: '1', label: t('devices.options.signature1', "Scan the archer's identification") },
                  { value: '2', label: t('devices.options.signature2', 'Signature on the screen') },
                ],
              })}
              ${form.values.askSignature !== '0' && textField(form, 'regexSignature', t('devices.options.regex', 'Accepted signature codes (regular expression, optional)'))}
              ${textField(
                form,
                'settingsPinCode',
                t('devices.options.pin', 'PIN code for the device settings (4 digits, optional)'),
                {
                  attributes: html`inputmode="numeric" pattern="[0-9]{4}" maxlength="4" title="${t('devices.options.pinHint', 'Four digits.')}"`,
                },
              )}
            </div>
          </div>`,
      )}`,
    // The four connection fields are picked out by name; whatever else the form holds lands in
    // options and belongs to the setup.
    async save({ serverUrl, serverUrlPin, forceQrCodeScanning, usePersonalDevices, ...options }) {
      // The ?? falls back to the stored flag only when the form has no value for it, so a box the
      // user has cleared stays false. With ||, a flag stored as true could never be switched off.
      // In the object below later spreads win: the stored setup first, then the form's options,
      // then these flags.
      const flags = Object.fromEntries(SETUP_FLAGS.map((flag) => [flag, (options as Fields)[flag] ?? setup[flag]]))
      // What the form does not show stays as it is stored.
      const change = { ...setup, ...options, ...flags, askSignature: Number(options.askSignature) }
      await service.saveProvisioning({
        tournamentId,
        serverUrl,
        serverUrlPin,
        forceQrCodeScanning,
        usePersonalDevices,
        setup: change,
      })
      toastService.success(t('devices.feedback.provisioningSaved', 'Provisioning settings saved.'))
      return true
    },
  })
  // The codes show what is stored now.
  if (isSaved) await openProvisioning(vm)
}
