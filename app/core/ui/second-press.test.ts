// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { hearOnce, ignoreSecondPresses } from './second-press'

ignoreSecondPresses()
// A screen lays out buttons of so many pixels, one beside the other.
vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 40, 40))

let now = 0
function send(event: Event, target: Element) {
  Object.defineProperty(event, 'timeStamp', { value: now })
  target.dispatchEvent(event)
}
const tap = (target: Element, clientX = 30) =>
  send(new MouseEvent('click', { bubbles: true, cancelable: true, clientX, detail: 1 }), target)
const key = (target: Element, name = 'Enter', repeat = false) =>
  send(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, key: name, repeat }), target)

const replaceBy = (markup: string) => (button: Element) => {
  button.outerHTML = markup
  return document.querySelector('main')!.firstElementChild!
}
const say = (text: string) => (button: Element) => Object.assign(button, { textContent: text })
const stay = (control: Element) => control
const print = (button: Element) => {
  hearOnce()
  return button
}

test.each([
  ['a stepper', '<button>+</button>', stay, true],
  ['a button that now takes back what it did', '<button>Welcome</button>', say('Cancel the check-in'), false],
  ['what has come up in its place', '<button>Delete…</button>', replaceBy('<button>Delete</button>'), false],
  ['what calls the next archer', '<button data-once>Next</button>', stay, false],
  ['a choice', '<input type="checkbox">', stay, false],
  ['what has brought a document', '<button>Print</button>', print, false],
])('at once after the first press, %s: %s', (_name, markup, change, isHeard) => {
  for (const press of [tap, key]) {
    document.body.innerHTML = `<main>${markup}</main>`
    const heard = vi.fn()
    for (const name of ['click', 'keydown']) document.querySelector('main')!.addEventListener(name, heard)
    now += 10_000
    press(document.querySelector('main')!.firstElementChild!)
    const second = change(document.querySelector('main')!.firstElementChild!)
    for (const wait of [40, 300, 300]) {
      now += wait
      press(second)
    }
    expect(heard).toHaveBeenCalledTimes(isHeard ? 4 : 1)
    now += 750
    press(second)
    expect(heard).toHaveBeenCalledTimes(isHeard ? 5 : 2)
  }
})

test('whoever is in a hurry tries again what he has missed, presses the next button, types, and goes on from field to field', () => {
  document.body.innerHTML =
    '<main><button>1A</button><button>1B</button><form><input><input><button>Save</button><button data-once>Next</button></form></main>'
  const heard = vi.fn()
  for (const name of ['click', 'keydown']) document.querySelector('main')!.addEventListener(name, heard)
  const [one, other, save, next] = document.querySelectorAll('button')
  const [score, golds] = document.querySelectorAll('input')
  tap(document.querySelector('main')!)
  tap(one!)
  tap(other!, 50)
  key(score!)
  key(golds!)
  key(golds!, '9')
  tap(next!)
  key(golds!, '9')
  tap(next!)
  // A thumb comes down before the other one has left.
  send(new MouseEvent('pointerdown', { bubbles: true, clientX: 80 }), one!)
  tap(next!)
  key(save!)
  expect(heard).toHaveBeenCalledTimes(11)
  // A key that is held down presses once.
  key(save!, 'Enter', true)
  expect(heard).toHaveBeenCalledTimes(11)
})

test('a label passes its press on to its box, and the second one takes nothing back', () => {
  document.body.innerHTML = '<main><label>Paid <input type="checkbox"></label></main>'
  now += 10_000
  for (const wait of [0, 300]) {
    now += wait
    tap(document.querySelector('label')!)
    expect(document.querySelector('input')!.checked).toBe(true)
  }
})

test.each([
  ['what now takes back what it did', '<button>Welcome</button>', say('Cancel the check-in'), 1],
  ['what calls the next archer', '<button data-once>Next</button>', stay, 3],
])('whoever goes on pressing twice a second, %s', (_name, markup, change, times) => {
  document.body.innerHTML = `<main>${markup}</main>`
  const heard = vi.fn()
  document.querySelector('main')!.addEventListener('click', heard)
  const button = document.querySelector('button')!
  now += 10_000
  for (let press = 0; press < 5; press++) {
    tap(button)
    change(button)
    now += 500
  }
  expect(heard).toHaveBeenCalledTimes(times)
})
