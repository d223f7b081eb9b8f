import { whileShown } from './dom'

/** Fields in which typing stays. */
export const TEXTS = 'input:not([type=checkbox], [type=radio]), textarea'

/**
 * Sends what a barcode reader types to its field, wherever the focus is: outside of texts, letters and digits can be
 * meant for nothing else. `fieldOf` answers nothing while the screen takes no codes.
 */
export function takeScans(screen: HTMLElement, fieldOf: () => HTMLInputElement | null | undefined) {
  whileShown<KeyboardEvent>(screen, document, 'keydown', ({ key, ctrlKey, metaKey, altKey, target }) => {
    const isTyped = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
    // The focus may be left anywhere in the page's frame, where Enter would lead away.
    const isElsewhere = document.body.classList.contains('mw-modal-open')
    if (!isTyped || isElsewhere || (target as Element).matches(TEXTS)) return
    const field = fieldOf()
    field?.focus({ preventScroll: true })
    field?.select()
  })
}
