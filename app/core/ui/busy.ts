/**
 * Lets a button that is at work take no second order: no press, no Enter on it, and no Enter in its form, which browsers
 * turn into a press of the form's button.
 */
export function initBusyButtons() {
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target as Element).closest('button[aria-busy="true"]')) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
}
