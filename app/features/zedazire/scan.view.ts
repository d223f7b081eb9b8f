/*
 * Draws the scan tab and runs its camera scanner, its form for typed codes and its list of recent
 * scans. The frame is rendered once, and after that bindScan fills only the scanner and recent
 * slots, so the video element stays the same. Camera, form and list all end in vm.openCode. The
 * scanner reports its state to vm.setScanner, and drawScanner reads it back from vm.scanner. The
 * frame must be in the panel before bindScan runs, because it looks up its elements at once.
 */
import { parseScanPayload } from '../../core/engine/zedazire/scan-payload'
import type { Translator } from '../../core/i18n/i18n'
import { drawAfterPress, find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { renderCameras } from '../../core/ui/scanner/camera-choice'
import { createCameraScanner, type ScannerState } from '../../core/ui/scanner/camera-scanner'
import { loadCodeReader } from '../../core/ui/scanner/code-reader'
import type { ZedazireViewModel } from './zedazire.vm'

function stateText(state: ScannerState, { t }: Translator): string {
  // The Record type makes the compiler ask for a text as soon as a state is added. Idle reads like
  // opening, since the scanner is started as soon as the tab is shown.
  const texts: Record<ScannerState, string> = {
    idle: t('zedazire.scan.opening', 'Opening the camera scanner.'),
    opening: t('zedazire.scan.opening', 'Opening the camera scanner.'),
    ready: t('zedazire.scan.ready', 'Hold the code into the frame.'),
    insecure: t(
      'zedazire.scan.cameraRequiresHttps',
      'Camera scanning requires HTTPS. Type the code below, or ask the organiser for the address that begins with https.',
    ),
    unavailable: t('zedazire.scan.cameraUnavailable', 'Camera scanning is not available on this device.'),
    blocked: t(
      'zedazire.scan.cameraBlocked',
      'The camera is blocked. Allow it for this page in your browser, then try again.',
    ),
    noReader: t(
      'zedazire.scan.scannerLibraryUnavailable',
      'The scanner did not load. Type the code below, or try again once the network is back.',
    ),
  }
  return texts[state]
}

/** What a scanned code names, in the user's words. */
function scanText(text: string, { t }: Translator): string {
  // The raw text is parsed again at each drawing, so the words follow the translator in use.
  // Target 12 of session 1 reads "Session 1, target 12", and without a session "Target 12". What
  // is neither a match nor a target shows its own text.
  const { subject } = parseScanPayload(text)
  if (subject.kind === 'match') return t('zedazire.scan.match', { ...subject }, 'Match {matchNo} {eventCode}')
  if (subject.kind !== 'target') return subject.text
  return subject.session
    ? t('zedazire.scan.sessionTarget', { ...subject }, 'Session {session}, target {target}')
    : t('zedazire.match.target', { ...subject }, 'Target {target}')
}

function renderRecent(vm: ZedazireViewModel): Html {
  const { i18n } = vm
  const { t } = i18n
  // The text is also the key of its row and what a press opens again, so a text may stand in the
  // list once. keepScan sees to that by dropping the older entry of the same text.
  const scans = vm.scans()
  return html`
    <h2 class="mw-card__title">${t('zedazire.scan.recentTitle', 'Recent scans')}</h2>
    ${
      scans.length
        ? html`
            <ul class="mw-list">
              ${scans.map(
                ({ text, waits }) => html`
                  <li data-key="${text}">
                    <button class="mw-list__item" type="button" data-scan="${text}">
                      <span class="mw-list__text"><span class="mw-list__title">${scanText(text, i18n)}</span>${waits && html`<span class="mw-list__note">${t('zedazire.scan.waits', 'Waits for the network')}</span>`}</span>
                    </button>
                  </li>`,
              )}
            </ul>`
        : html`<p class="mw-muted">${t('zedazire.scan.noRecent', 'No recent scan yet')}</p>`
    }`
}

/** The frame of the tab. Its picture is never drawn anew, which some phones answer by a black one. */
export const renderScan = ({ i18n: { t } }: ZedazireViewModel): Html => html`
  <div class="zedazire-preview">
    <video data-role="video" muted playsinline aria-label="${t('zedazire.scan.focusedTitle', 'Scan a QR code or barcode')}"></video>
  </div>
  <div class="zedazire-scanner" data-role="scanner"></div>
  <form class="mw-card zedazire-manual" data-role="manual">
    <label class="mw-field">
      <span class="mw-field__label">${t('zedazire.scan.manualTitle', 'Enter code manually')}</span>
      <input class="mw-input" name="code" autocomplete="off" autocapitalize="off" spellcheck="false" placeholder="@1001 / 8-0-S1HCL">
    </label>
    <button class="mw-btn mw-btn--secondary" type="submit">${t('zedazire.scan.manualSubmit', 'Open')}</button>
  </form>
  <section class="mw-card" data-role="recent"></section>`

export function bindScan(panel: HTMLElement, vm: ZedazireViewModel) {
  const { i18n } = vm
  const scanner = createCameraScanner({
    video: find<HTMLVideoElement>(panel, 'video'),
    onState: vm.setScanner,
    onCode: vm.openCode,
  })
  // Before anybody scans, so that it is there without a network.
  loadCodeReader().catch(() => {})

  // The camera buttons are drawn later and again and again by drawScanner, so the listener sits on
  // the panel. A chosen camera is passed on by its id, while the retry button starts without a
  // choice.
  on(panel, 'click', '[data-camera]', ({ dataset }) => scanner.start(dataset.camera))
  on(panel, 'click', '[data-role=open-camera]', () => scanner.start())
  on<HTMLFormElement>(panel, 'submit', '[data-role=manual]', (form, event) => {
    // Without this the browser would send the form itself and leave the page.
    event.preventDefault()
    const field = form.elements.namedItem('code') as HTMLInputElement
    const code = field.value.trim()
    field.value = ''
    if (code) vm.openCode(code)
  })
  on(panel, 'click', '[data-scan]', ({ dataset }) => vm.openCode(dataset.scan!))

  function drawScanner() {
    // The state is read here and not handed in, so a drawing that was put off shows the state of
    // the moment it runs. It also goes on the panel as data-scanner, for styles to go by.
    const state = vm.scanner()
    // These two can change without leaving the page, once the camera is allowed or the network is
    // back. The other failures would meet a retry with the same answer.
    const mayRetry = state === 'blocked' || state === 'noReader'
    panel.dataset.scanner = state
    redraw(
      find(panel, 'scanner'),
      html`
        <p role="status">${stateText(state, i18n)}</p>
        ${mayRetry && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="open-camera">${i18n.t('common.retry', 'Retry')}</button>`}
        ${renderCameras(scanner, i18n)}`,
    )
  }

  // Without a camera, its frame goes. The form below would move away under the finger of somebody who types a code.
  const form = find(panel, 'manual')
  // This makes up for the drawing that draw leaves out while the form has the focus. Going from
  // the field to the form's own button stays inside and draws nothing. If the focus goes nowhere,
  // relatedTarget is null, which counts as outside.
  on<HTMLElement, 'focusout'>(panel, 'focusout', '[data-role=manual]', (_form, { relatedTarget }) => {
    if (!form.contains(relatedTarget as Node | null)) drawAfterPress(document.body, drawScanner)
  })

  let isRunning = false
  return {
    /** The camera runs only while the tab is shown. */
    draw(isShown: boolean) {
      // draw runs at each change of the screen, so the camera is touched only when the tab comes
      // or goes: shown, shown, hidden gives one start and one stop.
      if (isShown !== isRunning) {
        isRunning = isShown
        if (isShown) scanner.start()
        else scanner.stop()
      }
      // A hidden tab is left as it was, and the next showing brings it up to date.
      if (!isShown) return
      if (!form.contains(document.activeElement)) drawScanner()
      // The list stands below the form, so it can be redrawn while somebody types without moving
      // the field.
      redraw(find(panel, 'recent'), renderRecent(vm))
    },
  }
}
