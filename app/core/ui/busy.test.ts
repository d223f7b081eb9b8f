// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { initBusyButtons } from './busy'

test('a button takes no order while it is at work, and sends no form', () => {
  initBusyButtons()
  document.body.innerHTML = '<main><form><button><span>Save</span></button></form></main>'
  // Listens to the click and to the form's submission. Preventing the click keeps the form from
  // being sent, so one accepted press counts once.
  const ordered = vi.fn((event: Event) => event.preventDefault())
  document.querySelector('main')!.addEventListener('click', ordered)
  document.querySelector('form')!.addEventListener('submit', ordered)
  const [button, text] = [document.querySelector('button')!, document.querySelector('span')!]

  button.ariaBusy = 'true'
  // Pressing the text inside shows that the button is found from its descendants too.
  text.click()
  expect(ordered).not.toHaveBeenCalled()
  button.ariaBusy = null
  text.click()
  expect(ordered).toHaveBeenCalledOnce()
})
