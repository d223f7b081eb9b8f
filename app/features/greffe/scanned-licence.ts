import { on } from '../../core/ui/dom'
import type { GreffeViewModel } from './greffe.vm'

/**
 * Takes a licence or what a badge says out of a field into which a barcode reader has typed it, before the caret, and
 * answers whose it is. What stood there stays.
 */
export function takeOutLicence(field: HTMLInputElement, { holders }: Pick<GreffeViewModel, 'holders'>) {
  const caret = field.selectionEnd ?? field.value.length
  const typed = field.value.slice(0, caret).trimEnd()
  const found = holders().behind(typed)
  if (!found) return
  field.value = typed.slice(0, -found.length) + field.value.slice(caret)
  field.dispatchEvent(new Event('input', { bubbles: true }))
  return found.person
}

/** A barcode reader ends with Enter: in a dialog, that sends nothing, and leaves no licence in its field. */
export const keepScansOut = (dialog: HTMLElement, vm: GreffeViewModel) =>
  on<HTMLInputElement, 'keydown'>(dialog, 'keydown', 'input', (field, event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    takeOutLicence(field, vm)
  })
