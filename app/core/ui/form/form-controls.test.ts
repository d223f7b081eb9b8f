// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { initFormControls } from './form-controls'

test('a button takes no order while it is at work, and sends no form', () => {
  initFormControls({ getLocale: () => 'en' })
  document.body.innerHTML = '<main><form><button><span>Save</span></button></form></main>'
  // One spy hears both events: a click let through is cancelled in `main`, so no submit follows
  // and one press counts once.
  const ordered = vi.fn((event: Event) => event.preventDefault())
  document.querySelector('main')!.addEventListener('click', ordered)
  document.querySelector('form')!.addEventListener('submit', ordered)
  const [button, text] = [document.querySelector('button')!, document.querySelector('span')!]

  button.ariaBusy = 'true'
  // The press lands on the span, so the guard must find the button through `closest`.
  text.click()
  expect(ordered).not.toHaveBeenCalled()
  button.ariaBusy = null
  text.click()
  expect(ordered).toHaveBeenCalledOnce()
})
