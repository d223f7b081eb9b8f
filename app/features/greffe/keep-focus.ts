import { TEXTS, takeScans } from '../../core/ui/barcode-reader'
import { on } from '../../core/ui/dom'

interface Desk {
  search: HTMLInputElement
  detail: HTMLElement
  /** Whether somebody is open. */
  hasOpen: () => boolean
  /** Opens the archer of a licence or badge; false where nobody has it, or who does is open. */
  openLicence: (typed: string) => boolean
  /** Takes a licence or badge out of a field that the reader has typed into, and answers the licence. */
  takeScan: (field: HTMLInputElement) => string | undefined
  /** Opens what the search has found, where that is one alone and not open yet. */
  openOnly: () => boolean
  /** Opens the next in the list, or the one before. */
  openNext: (step: 1 | -1) => void
}

/**
 * Keeps the desk ready for a barcode reader, which types wherever the focus is, and lets a keyboard do all: Enter opens
 * who was found, and once more goes on to the next thing to do with him.
 */
export function keepFocus(container: HTMLElement, desk: Desk) {
  const { search, detail, hasOpen, openLicence, takeScan, openOnly, openNext } = desk
  /** Where the focus would open a keyboard over half of the screen. */
  const isTouched = matchMedia('(pointer: coarse)')
  /** The step of the open archer that its user was at and left. */
  let passed = 0
  /** Something was typed into the search since the last Enter. */
  let isSeeking = false

  function back() {
    passed = 0
    isSeeking = false
    if (isTouched.matches || !container.isConnected) return
    search.focus({ preventScroll: true })
    search.select()
  }

  /** To a field that comes next, unless that would open a keyboard. */
  function to(field: HTMLElement) {
    if (!isTouched.matches) field.focus()
  }

  function goOn() {
    const steps = [...detail.querySelectorAll<HTMLInputElement>('[data-step]:enabled')]
    steps.sort((a, b) => Number(a.dataset.step) - Number(b.dataset.step))
    const next = steps.find(({ dataset }) => Number(dataset.step) > passed) ?? steps[0]
    if (!next) return search.select()
    passed = Number(next.dataset.step)
    next.focus()
    if (next.matches(TEXTS)) next.select()
  }

  function enter() {
    const isTyped = search.value.trim() !== ''
    if (!isTyped || (hasOpen() && !isSeeking)) return goOn()
    // A licence that is read twice presses nothing, though some readers end with two Enters.
    if (!openLicence(search.value)) openOnly()
    isSeeking = false
    passed = 0
    search.select()
  }

  search.addEventListener('input', () => {
    isSeeking = true
  })

  // Whoever taps it looks for the next one. The tap itself still places the caret.
  search.addEventListener('focus', () => {
    if (isTouched.matches) requestAnimationFrame(() => search.select())
  })

  search.addEventListener('keydown', (event) => {
    // Who was sought is found: a click has only taken the selection away, which the next scan replaces.
    if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !isSeeking && hasOpen()) search.select()
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      openNext(event.key === 'ArrowDown' ? 1 : -1)
      passed = 0
      isSeeking = false
    }
    if (event.key === 'Escape') {
      event.preventDefault()
      search.value = ''
      search.dispatchEvent(new Event('input', { bubbles: true }))
    }
    if (event.key !== 'Enter') return
    // Else it would press what it leads to.
    event.preventDefault()
    enter()
  })

  on<HTMLElement, 'keydown'>(detail, 'keydown', '*', (field, event) => {
    if (event.key === 'Escape') {
      const at = passed
      back()
      passed = at
    }
    if (event.key !== 'Enter' || !field.matches(TEXTS)) return
    const licence = takeScan(field as HTMLInputElement)
    if (!licence) return
    event.preventDefault()
    // As if it had been read there: the next Enter is about this archer.
    search.value = licence
    search.dispatchEvent(new Event('input', { bubbles: true }))
    openLicence(licence)
    back()
  })

  takeScans(container, () => search)

  container.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest('button')
    if (pressed && !pressed.closest('form') && !document.body.classList.contains('mw-modal-open')) back()
  })

  return { back, to }
}
