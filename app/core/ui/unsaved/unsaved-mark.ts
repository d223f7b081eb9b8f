/*
 * Keeps a button in the header in step with the saves that are not through. Each change in the
 * save service runs `follow`, which starts or clears a timer and then draws: refused saves are
 * counted at once, waiting ones only after the quiet time. A press opens the list.
 */
import './unsaved.css'
import unsavedIcon from 'lucide-static/icons/cloud-off.svg?raw'
import type { Translator } from '../../i18n/i18n'
import { onPageEvent } from '../../page-events'
import type { SaveService } from '../../services/save.service'
import { on, redraw } from '../dom'
import { html } from '../html'
import { icon } from '../icons/icons'

/** Most saves are through before anybody could read that they wait. */
const QUIET_MILLISECONDS = 2_000

/** Says in the header how many changes wait or were refused, and opens their list. Otherwise it is absent. */
export function mountUnsavedMark(place: HTMLElement, services: { saveService: SaveService; i18n: Translator }) {
  const { saveService, i18n } = services
  let isLate = false
  let delay: ReturnType<typeof setTimeout> | undefined

  function draw() {
    const saves = saveService.list()
    const refused = saves.filter(({ state }) => state === 'refused').length
    // With three saves of which one is refused, the mark says 1 at first and 3 once the quiet time
    // is over.
    const count = isLate ? saves.length : refused
    redraw(
      place,
      html`${
        count > 0 &&
        html`
          <button class="unsaved-mark mw-btn mw-btn--ghost ${refused > 0 && 'is-refused'}" type="button">
            ${icon(unsavedIcon)}<span>${count} <span class="unsaved-mark__words">${i18n.t('shell.unsaved.mark', 'not saved')}</span></span>
          </button>`
      }`,
    )
  }

  function showAll() {
    isLate = true
    draw()
  }

  function follow() {
    // `??=` keeps the running timer, so further saves do not put the mark off. It counts from when
    // the list was last empty.
    if (saveService.list().length) delay ??= setTimeout(showAll, QUIET_MILLISECONDS)
    else {
      clearTimeout(delay)
      delay = undefined
      isLate = false
    }
    draw()
  }

  // The list and its dialog are loaded only when somebody asks for them.
  on<HTMLElement>(place, 'click', 'button', async () => {
    const { openUnsavedList } = await import('./unsaved-list')
    openUnsavedList(services)
  })
  onPageEvent('marwen:settings-changed', draw)
  saveService.onChange(place, follow)
  follow()
}
