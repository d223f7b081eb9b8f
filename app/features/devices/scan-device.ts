/*
 * Opens a dialog with a live camera picture and resolves to the code it reads, in upper case, or
 * to null if the dialog closes without one. The scanner is created once the dialog's elements
 * exist, reports its state into the dialog, and is stopped after the dialog has closed.
 */
import type { Translator } from '../../core/i18n/i18n'
import { find, on, redraw } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { ask } from '../../core/ui/modal/dialogs'
import { renderCameras } from '../../core/ui/scanner/camera-choice'
import { createCameraScanner, type ScannerState } from '../../core/ui/scanner/camera-scanner'

function stateText(state: ScannerState, { t }: Translator) {
  if (state === 'idle' || state === 'opening') return t('devices.drawer.scanOpening', 'Opening the camera…')
  if (state === 'ready') return t('devices.drawer.scanReady', 'Hold the code of the device into the picture.')
  if (state === 'blocked') return t('devices.drawer.scanBlocked', 'Camera access was blocked.')
  return t('devices.drawer.scanUnavailable', 'Camera scanning is unavailable on this device.')
}

/** Reads the code of a device through the camera; nothing when the user gives up. */
export async function scanDevice(i18n: Translator): Promise<string | null> {
  const { t } = i18n
  const title = t('devices.drawer.scan', 'Scan a device')
  let code: string | null = null
  // Does nothing until the dialog has made its scanner, so the call at the end is valid in any
  // case.
  let stop = () => {}
  await ask(
    {
      i18n,
      title,
      cancelLabel: t('devices.drawer.stopScan', 'Cancel scan'),
      body: html`
        <video class="devices-camera" data-role="video" muted playsinline aria-label="${title}"></video>
        <div class="mw-stack" data-role="state" role="status"></div>`,
      initialFocus: '[data-mw-modal-close=cancel]',
    },
    (modal, close) => {
      const scanner = createCameraScanner({
        video: find<HTMLVideoElement>(modal, 'video'),
        // This callback uses scanner itself, so it must not run before createCameraScanner has
        // returned.
        onState: (state) =>
          redraw(find(modal, 'state'), html`<p>${stateText(state, i18n)}</p>${renderCameras(scanner, i18n)}`),
        onCode(text) {
          // Set before closing, because the code is returned once ask has resolved.
          code = text.toUpperCase()
          close('confirm')
        },
      })
      stop = scanner.stop
      on(modal, 'click', '[data-camera]', ({ dataset }) => scanner.start(dataset.camera))
      scanner.start()
    },
  )
  // Runs however the dialog was closed, whether by a code or by the user.
  stop()
  return code
}
