/*
 * Runs an entry gate: it takes badge codes from a form, a barcode reader or the camera, passes
 * them to vm.scan and shows the verdict, the number of people inside and the last passages.
 * renderGate draws from the view model, while bindGate keeps the camera scanner and its state in
 * local variables that outlive each drawing. bindGate returns a draw function that has to run
 * after the page is drawn, because it fills in the camera part and stops the camera once another
 * tab is shown. The chosen zone and direction live in place.gate and are also written to the
 * address.
 */
import type { Person } from '../../core/engine/badges/people'
import { takeScans } from '../../core/ui/barcode-reader'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { renderCameras } from '../../core/ui/scanner/camera-choice'
import { type CameraScanner, createCameraScanner, type ScannerState } from '../../core/ui/scanner/camera-scanner'
import type { AccreditationViewModel } from './accreditation.vm'
import { face, inColor } from './photos.view'
import { writeAddress } from './place'
import { cameraText, nameOf } from './texts'

function renderHolder(person: Person, vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { club, categoryLabel, color, star, areas } = person
  const names = vm.areaNames()
  // Keeps the open areas with their index as number: [true, false, true] gives the entries for
  // zones 0 and 2. The list is shown only without star, which stands for all areas.
  const zones = areas.flatMap((isOpen, zone) => (isOpen ? [`${zone} ${names[zone]}`] : []))
  return html`
    <div class="acc-holder">
      ${face(person, vm)}
      <div class="mw-stack">
        <strong class="acc-holder__name">${nameOf(person)}</strong>
        <span>${club}</span>
        <span><span class="acc-pill" ${inColor(color)}>${categoryLabel}</span></span>
        <span>${star ? t('acc.allZones', 'All areas') : zones.join(' · ')}</span>
      </div>
    </div>`
}

/**
 * Goes through the states in order, each return narrowing what is left, so that result is read
 * only once a check has finished. A failed check gets its own look and the reason, apart from a
 * refusal.
 */
function renderVerdict(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const verdict = vm.verdict()
  const panel = (look: string, title: string, more?: Html) =>
    html`<div class="acc-verdict ${look}"><p class="acc-verdict__title">${title}</p>${more}</div>`
  if (verdict.state === 'waiting') return panel('', t('acc.gate.waiting', 'Waiting for a badge…'))
  if (verdict.state === 'checking') return panel('', t('acc.gate.checking', 'Checking…'))
  if (verdict.state === 'failed') {
    return panel('is-unsure', t('acc.gate.failed', 'Not checked'), html`<p>${verdict.reason}</p>`)
  }
  const { result } = verdict
  // An unknown badge has to leave here, before result.person is read for the holder.
  if (!result.found) return panel('is-refused', t('acc.gate.unknown', 'Unknown badge'))
  const holder = renderHolder(result.person, vm)
  return result.allowed
    ? panel('is-granted', t('acc.gate.ok', 'Access granted'), holder)
    : panel('is-refused', t('acc.gate.no', 'Access refused'), holder)
}

/**
 * Looked up by a passage's direction. The computed key [-1] becomes the string '-1', which is also
 * what the number -1 turns into on lookup.
 */
const MARKS: Record<string, string> = { 1: '→', [-1]: '←' }

export function renderGate(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  // A zone below 0 means the venue as a whole, without a zone check; from 0 up it is an index into
  // vm.areaNames(). The direction is 1 for entering and -1 for leaving.
  const { zone, direction } = vm.place.gate
  const { inside, last } = vm.state.gate
  const hint = t('acc.gate.scanHint', 'Scan a badge (or type the licence) then Enter')
  const way = (value: number, label: string) =>
    html`<button class="mw-btn mw-btn--secondary acc-way" type="button" data-direction="${value}" aria-pressed="${String(value === direction)}">${label}</button>`
  // The camera's state element is left empty here because drawCamera fills it. In the passages,
  // slice(11, 16) cuts hours and minutes out of an ISO-style time, and a refused passage shows a
  // cross instead of its direction.
  return html`
    <div class="acc-gate mw-standing">
      <section class="mw-card acc-gate__way">
        <label class="mw-field"><span class="mw-field__label">${t('acc.gate.zone', 'This gate leads to')}</span>
          <select class="mw-input" name="zone">
            <option value="-1" ${zone < 0 && html`selected`}>${t('acc.gate.anyZone', 'The venue (no zone check)')}</option>
            ${vm.areaNames().map((name, place) => html`<option value="${place}" ${place === zone && html`selected`}>${place} · ${name}</option>`)}
          </select></label>
        <div class="mw-row">${way(1, t('acc.gate.in', 'Entering'))}${way(-1, t('acc.gate.out', 'Leaving'))}</div>
      </section>
      ${
        vm.mayWrite &&
        html`
          <section class="mw-card acc-gate__scan">
            <div data-role="gate-camera">
              <video id="acc-gate-camera" muted playsinline data-kept hidden aria-label="${t('acc.gate.camOn', 'Scan with the camera')}"></video>
              <div class="mw-stack" data-role="gate-camera-state" data-kept></div>
            </div>
            <form class="acc-scan" data-role="scan">
              <label class="mw-field"><span class="mw-field__label">${hint}</span>
                <input class="mw-input" name="code" autocomplete="off" autocapitalize="off" spellcheck="false" enterkeyhint="go"></label>
              <button class="mw-btn mw-btn--primary">${t('acc.gate.check', 'Check')}</button>
            </form>
          </section>`
      }
      <div class="acc-gate__verdict" role="alert">${renderVerdict(vm)}</div>
      <section class="mw-card">
        <p><strong>${t('acc.gate.inside', { n: inside }, '{n} {n|person|people} inside now')}</strong></p>
        ${
          last.length > 0 &&
          html`
            <h2 class="mw-card__title">${t('acc.gate.last', 'Last passages')}</h2>
            <ol class="acc-passages">
              ${last.map(({ when, direction, allowed, name }) => html`<li class="${!allowed && 'is-refused'}"><span class="mw-num">${when.slice(11, 16)}</span><span>${allowed ? MARKS[direction] : '✕'}</span><span>${name}</span></li>`)}
            </ol>`
        }
      </section>
    </div>`
}

export function bindGate(content: HTMLElement, vm: AccreditationViewModel) {
  const { i18n, place } = vm
  const { t } = i18n
  const isTouched = matchMedia('(pointer: coarse)')
  let scanner: CameraScanner | undefined
  let state: ScannerState = 'idle'
  // Remembers whether the gate was on show at the last drawing, so that focus is taken on arrival
  // and not at every redraw.
  let wasShown = false

  // Looked up at each use, since the field exists only while the gate is drawn for somebody who
  // may write.
  const field = () => content.querySelector<HTMLInputElement>('[data-role=scan] [name=code]')

  /** A barcode reader types wherever the focus is; on a touch screen, that would open the keyboard. */
  function goOn() {
    if (!isTouched.matches) field()?.focus({ preventScroll: true })
  }

  // Opening counts as running, so a second press during start-up stops the camera instead of
  // starting it again.
  const isRunning = () => state === 'opening' || state === 'ready'

  // Does nothing where there is no video element, as for somebody without write permission. The
  // picture stays hidden until the scanner is ready, and only then is the choice of cameras drawn.
  function drawCamera() {
    const video = content.querySelector<HTMLVideoElement>('#acc-gate-camera')
    if (!video) return
    video.hidden = state !== 'ready'
    redraw(
      find(content, 'gate-camera-state'),
      html`
        <div class="mw-row"><button class="mw-btn mw-btn--secondary" type="button" data-role="switch-camera">${isRunning() ? t('acc.gate.camOff', 'Stop the camera') : t('acc.gate.camOn', 'Scan with the camera')}</button></div>
        <p class="mw-muted" role="status">${cameraText(state, t)}</p>
        ${scanner && state === 'ready' && renderCameras(scanner, i18n)}`,
    )
  }

  // Drops the scanner as well as stopping it, so the next start creates one with the video element
  // present at that time. It doesn't redraw; the switch button's handler does so itself.
  function stop() {
    scanner?.stop()
    scanner = undefined
    state = 'idle'
  }

  function start(deviceId?: string) {
    // An existing scanner is kept, so choosing another camera only calls start again with its
    // device id. A new one reports its states through onState, which redraws the camera part each
    // time.
    scanner ??= createCameraScanner({
      video: content.querySelector<HTMLVideoElement>('#acc-gate-camera')!,
      goesOn: true,
      onCode: vm.scan,
      onState(next) {
        state = next
        drawCamera()
      },
    })
    scanner.start(deviceId)
  }

  // Leaving the tab ends the camera, and coming back doesn't restart it: state is idle again and
  // only the button calls start.
  function draw() {
    const isShown = place.tab === 'gate'
    if (!isShown) stop()
    else drawCamera()
    if (isShown && !wasShown) goOn()
    wasShown = isShown
  }

  on<HTMLSelectElement>(content, 'change', '.acc-gate [name=zone]', ({ value }) => {
    // The place is changed first, because both the address and the drawing are made from it. Focus
    // comes last, once the drawing is done.
    place.gate.zone = Number(value)
    writeAddress(place)
    vm.draw()
    goOn()
  })
  on<HTMLElement>(content, 'click', '[data-direction]', ({ dataset }) => {
    place.gate.direction = Number(dataset.direction)
    writeAddress(place)
    vm.draw()
    goOn()
  })
  on<HTMLFormElement>(content, 'submit', '[data-role=scan]', (_form, event) => {
    event.preventDefault()
    // The field is emptied before the check begins, so the next badge doesn't add to the previous
    // code. A blank entry is cleared but not checked.
    const code = field()!.value.trim()
    field()!.value = ''
    if (code) vm.scan(code)
    goOn()
  })
  on(content, 'click', '[data-role=switch-camera]', () => {
    if (isRunning()) {
      stop()
      drawCamera()
    } else start()
    goOn()
  })
  on<HTMLElement>(content, 'click', '[data-role=gate-camera] [data-camera]', ({ dataset }) => start(dataset.camera))
  // The function is asked for the target field, and on any other tab it gives undefined, so the
  // gate's field is offered only while the gate is open.
  takeScans(content, () => (place.tab === 'gate' ? field() : undefined))
  return draw
}
