/*
 * Draws the photo tab and wires its events. renderPhotos gives the frame with its toolbar and
 * empty slots; bindPhotos returns draw, which fills those slots and so needs the frame to stand in
 * content. Choice, filter and search live in vm.place.photos, while the camera and its state live
 * in the closure of bindPhotos. A picture from the camera or from a file is cropped the same way
 * and ends in save, which hands it to the view model. Which photos are read depends on the tiles
 * near the window and on the chosen person.
 */
import cameraIcon from 'lucide-static/icons/camera.svg?raw'
import { hex, isDark } from '../../core/engine/badges/colors'
import { filterPeople, matchScan, type Person } from '../../core/engine/badges/people'
import { normalizeSearchText, searchFor } from '../../core/search'
import { find, leavingOf, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { createItems, setChildren } from '../../core/ui/items'
import { type Camera, cameraProblem, createCamera } from '../../core/ui/scanner/camera'
import { renderCameras } from '../../core/ui/scanner/camera-choice'
import type { ScannerState } from '../../core/ui/scanner/camera-scanner'
import { searchField } from '../../core/ui/search-field'
import type { AccreditationViewModel } from './accreditation.vm'
import type { PhotoFilter } from './place'
import { cropPortrait, portraitIn } from './portrait'
import { cameraText, initialsOf, nameOf } from './texts'

/**
 * The crop to 3:4 takes the middle 720 by 960 of such a picture, twice the 360 by 480 that is
 * kept.
 */
const PICTURE = { width: 1280, height: 960 }

/** The colour of a category, with one that is read on it. */
export const inColor = (color: string) =>
  html`style="--color: #${hex(color)}; --on-color: #${isDark(color) ? 'FFFFFF' : '111111'}"`

/** Somebody's photo, or initials on the colour of the category. */
export function face(person: Person, { pictures }: AccreditationViewModel): Html {
  // Empty while there is no photo or it is not read yet: the initials stand until a later drawing.
  const src = pictures.of(person)
  return html`<span class="acc-face" ${inColor(person.color || '888888')}>${src ? html`<img src="${src}" alt="">` : initialsOf(person)}</span>`
}

/**
 * The slots with data-kept stay empty here, as draw in bindPhotos fills them.
 */
export function renderPhotos(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { filter, search } = vm.place.photos
  const { people } = vm.state
  // Counted over everybody, whatever filter and search say: 3 of 10 remains 3 of 10 when the list
  // shows the 7 others.
  const counts = { n: people.filter(({ hasPhoto }) => hasPhoto).length, m: people.length }
  const filters: [PhotoFilter, string][] = [
    ['', t('acc.filter.all', 'Everyone')],
    ['missing', t('acc.filter.missing', 'Without photo')],
    ['done', t('acc.filter.done', 'With photo')],
  ]
  return html`
    <div class="mw-toolbar">
      ${searchField(t('acc.searchPerson', 'Search a name or club'), search)}
      <div class="mw-row">
        ${filters.map(([value, label]) => html`<button class="mw-chip" type="button" data-photo-filter="${value}" aria-pressed="${String(value === filter)}">${label}</button>`)}
      </div>
      <span class="mw-muted">${t('acc.photoCount', counts, '{n} of {m} with a photo')}</span>
    </div>
    <div class="acc-photos">
      <aside class="mw-card acc-person-panel" data-role="person" data-kept></aside>
      <div>
        <div data-role="nobody" data-kept></div>
        <ul class="acc-people" data-role="people" data-kept></ul>
      </div>
    </div>`
}

export function bindPhotos(content: HTMLElement, vm: AccreditationViewModel) {
  const { i18n, place, pictures, toastService } = vm
  const { t } = i18n
  const tiles = createItems<number>('li')
  let camera: Camera | undefined
  // Goes from idle to opening, then to what the camera answers; stop sets it back to idle.
  let state: ScannerState = 'idle'

  // An id of 0 stands for no choice; one that has gone from the state gives undefined as well.
  const selected = () => vm.state.people.find(({ id }) => id === place.photos.id)

  // Filter and search must both agree. For everyone, both photo flags are false. The code is
  // joined to the names, so typing it finds its person too.
  function listed(): Person[] {
    const { filter, search } = place.photos
    const isFound = searchFor(search)
    return filterPeople(vm.state.people, { withPhoto: filter === 'done', withoutPhoto: filter === 'missing' }).filter(
      ({ familyName, givenName, club, code }) =>
        isFound(normalizeSearchText([familyName, givenName, club, code].join(' '))),
    )
  }

  /** The tiles that stand in the window, or nearly. */
  const inSight = new Set<Element>()
  // The observer reports only tiles that crossed the edge, so inSight carries the others over from
  // one report to the next. The margin asks for photos 200 pixels before their tiles show.
  const sight = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (isIntersecting) inSight.add(target)
        else inSight.delete(target)
      }
      wantPhotos()
    },
    { rootMargin: '200px' },
  )

  // The chosen person is asked for even when their tile is out of sight or filtered out, because
  // the panel shows their face.
  function wantPhotos() {
    const ids = new Set(
      Array.from(inSight, (tile) => Number(tile.querySelector<HTMLElement>('[data-photo-of]')?.dataset.photoOf)),
    )
    pictures.want(vm.state.people.filter(({ id }) => ids.has(id) || id === place.photos.id))
  }

  // Nothing else here ends the observer.
  leavingOf(content).addEventListener('abort', () => {
    sight.disconnect()
    camera?.stop()
  })

  // Only the ready state offers to take the photo. Otherwise the camera button is left out where
  // cameraProblem names a reason, and the file input remains as the way in.
  function renderActions(person: Person): Html {
    if (state === 'ready') {
      return html`
        <div class="mw-row" data-key="live">
          <button class="mw-btn mw-btn--primary" type="button" data-role="take-photo">${icon(cameraIcon)}${t('acc.takePhoto', 'Take the photo')}</button>
          <button class="mw-btn mw-btn--secondary" type="button" data-role="close-camera">${t('common.cancel', 'Cancel')}</button>
        </div>
        ${renderCameras(camera!, i18n)}`
    }
    return html`
      <div class="mw-row" data-key="closed">
        ${!cameraProblem() && html`<button class="mw-btn mw-btn--primary" type="button" data-role="open-camera" ${state === 'opening' && html`aria-busy="true"`}>${icon(cameraIcon)}${t('acc.useCamera', 'Use the camera')}</button>`}
        <label class="mw-btn mw-btn--secondary">${t('acc.fromFile', 'From a file')}<input class="mw-visually-hidden" type="file" accept="image/*" data-role="photo-file"></label>
        ${person.hasPhoto && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="delete-photo">${t('common.delete', 'Delete')}</button>`}
      </div>`
  }

  function renderPerson(person?: Person): Html {
    if (!person)
      return html`<p class="mw-muted">${t('acc.pickPerson', 'Choose someone on the left to take or add their photo.')}</p>`
    // A problem that rules the camera out comes before the state, which would still say idle.
    const problem = cameraProblem() ?? state
    // open hands the video element to createCamera and draws afterwards, so this element has to
    // outlive a redraw of the panel. The class is-mirror is style only: a photo is drawn from the
    // frames of the video itself.
    return html`
      <div>
        <h2 class="mw-card__title">${nameOf(person)}</h2>
        <p class="mw-muted">${[person.club, person.categoryLabel].filter(Boolean).join(' · ')}</p>
      </div>
      <div class="acc-frame ${state === 'ready' && 'is-live'} ${camera?.looksAway() || 'is-mirror'}">
        ${face(person, vm)}
        <video id="acc-camera" muted playsinline data-kept aria-label="${t('acc.useCamera', 'Use the camera')}"></video>
        <span class="acc-oval"></span>
      </div>
      ${vm.mayWrite && renderActions(person)}
      <p class="mw-muted" role="status">${cameraText(problem, t)}${cameraProblem() === 'insecure' && html` ${t('acc.camera.file', '“From a file” opens the phone’s own camera.')}`}</p>
      <p class="mw-muted">${t('acc.photoHint', 'Face centred in the frame, plain background. The photo is cropped to 3:4 and compressed for printing.')}</p>`
  }

  const tile = (person: Person): Html => html`
    <button class="acc-person" type="button" data-photo-of="${person.id}" aria-pressed="${String(person.id === place.photos.id)}">${face(person, vm)}<span>${nameOf(person)}</span></button>`

  function draw() {
    // Also called while another tab is open, where the slots may be absent; then it only puts the
    // camera away.
    if (place.tab !== 'photos') return stop()
    const people = listed()
    const list = find(content, 'people')
    const drawn = tiles.draw(people.map((person) => [person.id, tile(person)]))
    setChildren(list, drawn)
    // Observing an element twice has no effect, so the whole list can be passed with each drawing.
    for (const element of drawn) sight.observe(element)
    redraw(
      find(content, 'nobody'),
      html`${!people.length && html`<p class="mw-muted">${t('acc.nobody', 'Nobody here.')}</p>`}`,
    )
    redraw(find(content, 'person'), renderPerson(selected()))
    // The observer tells of crossings only. A new choice, or a newer photo for a tile that stays
    // where it is, is asked for here.
    wantPhotos()
  }

  // The camera is dropped as well as stopped, so the next open makes one on the video element that
  // stands in the panel by then. Nothing is drawn here.
  function stop() {
    camera?.stop()
    camera = undefined
    state = 'idle'
  }

  // Moves the focus and clicks nothing; where the button is not drawn, nothing happens.
  const press = (role: string) => content.querySelector<HTMLElement>(`[data-role=${role}]`)?.focus()

  // Without a person the choice is cleared. The camera stops first, so the panel is drawn with
  // state idle.
  function select(person?: Person) {
    stop()
    place.photos.id = person?.id ?? 0
    draw()
    find(content, 'person').scrollIntoView({ block: 'nearest' })
  }

  async function open(deviceId?: string) {
    // Choosing another device comes here again and keeps the same camera object.
    camera ??= createCamera(content.querySelector<HTMLVideoElement>('#acc-camera')!, PICTURE)
    state = 'opening'
    // Drawn before the wait, so that the button shows that it is busy.
    draw()
    const opened = await camera.open(deviceId)
    if (!opened) return
    // This need not be ready: a problem is put into words by renderPerson, and press then finds no
    // button to focus.
    state = opened
    draw()
    press('take-photo')
  }

  function save(photo: string) {
    const person = selected()
    stop()
    if (person) vm.savePhoto(person, photo)
    // Whoever looks people up goes on with a name, all others with the next in the list.
    if (place.photos.search) find<HTMLInputElement>(content, 'search').select()
    else press('open-camera')
  }

  on(content, 'input', '[data-role=search]', ({ value }) => {
    place.photos.search = value
    draw()
  })
  // A barcode reader types a licence and presses Enter; so does who has typed enough of a name.
  on<HTMLInputElement, 'keydown'>(content, 'keydown', '[data-role=search]', (field, event) => {
    if (event.key !== 'Enter') return
    // Else it would press the button that has the focus next.
    event.preventDefault()
    const [first] = listed()
    // matchScan looks through everybody, so a scanned code finds a person whom the filter hides.
    // Else the first tile is taken, and with no tile either the choice is cleared.
    select(matchScan(field.value, vm.state.people) ?? first)
    field.select()
    // With nobody found the focus stays in the field, where the marked text gives way to the next
    // scan.
    if (selected()) press('open-camera')
  })
  on<HTMLElement>(content, 'click', '[data-photo-filter]', ({ dataset }) => {
    place.photos.filter = dataset.photoFilter as PhotoFilter
    // The chips belong to renderPhotos, which the local draw does not touch.
    vm.draw()
  })
  on<HTMLElement>(content, 'click', '[data-photo-of]', ({ dataset }) =>
    select(vm.state.people.find(({ id }) => id === Number(dataset.photoOf))),
  )
  on(content, 'click', '[data-role=open-camera]', () => {
    // A second press while opening would start another open beside the first.
    if (state !== 'opening') open()
  })
  on<HTMLElement>(content, 'click', '[data-role=person] [data-camera]', ({ dataset }) => open(dataset.camera))
  on(content, 'click', '[data-role=close-camera]', () => {
    stop()
    draw()
    press('open-camera')
  })
  on(content, 'click', '[data-role=take-photo]', () => {
    const video = content.querySelector<HTMLVideoElement>('#acc-camera')!
    const { videoWidth, videoHeight } = video
    // The width is 0 until the video knows its size, and a press before that takes nothing. The
    // crop is made before save stops the camera.
    if (videoWidth) save(cropPortrait(video, videoWidth, videoHeight))
  })
  on(content, 'change', '[data-role=photo-file]', async (field) => {
    const [file] = field.files ?? []
    // Without this, choosing the same file again would fire no change. The file is already taken
    // out above.
    field.value = ''
    if (!file) return
    try {
      save(await portraitIn(file))
    } catch {
      toastService.error(t('acc.noPicture', 'This file is no picture that the browser can read.'))
    }
  })
  on(content, 'click', '[data-role=delete-photo]', async () => {
    const person = selected()
    if (person) await vm.deletePhoto(person)
  })
  return draw
}
