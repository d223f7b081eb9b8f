// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { hearOnce, ignoreSecondPresses } from './second-press'

// Called once for the whole file, so presses of one test could still count in the next; tests that
// count presses first move the clock on by ten seconds.
ignoreSecondPresses()
// A screen lays out buttons of so many pixels, one beside the other.
vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 40, 40))

let now = 0
function send(event: Event, target: Element) {
  // `timeStamp` is a read-only getter of `Event`, so an own property covers it, and waits take no
  // real time.
  Object.defineProperty(event, 'timeStamp', { value: now })
  target.dispatchEvent(event)
}
/**
 * 30 lies within the box of 40 pixels that elements are given here; 50 and 80 lie beyond its right
 * edge. `detail` is 1 as for a click by pointer, where one by key has 0.
 */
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
  // `tap` sends a click without a keydown, and `key` a keydown that jsdom turns into no click, so
  // a press counts once.
  for (const press of [tap, key]) {
    document.body.innerHTML = `<main>${markup}</main>`
    const heard = vi.fn()
    for (const name of ['click', 'keydown']) document.querySelector('main')!.addEventListener(name, heard)
    now += 10_000
    press(document.querySelector('main')!.firstElementChild!)
    const second = change(document.querySelector('main')!.firstElementChild!)
    // Three more presses, 40, 340 and 640 milliseconds after the first: four are heard, or just
    // that one. Another 750 later, a press is heard in both cases.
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
  now += 10_000
  tap(document.querySelector('main')!)
  tap(one!)
  tap(other!, 50)
  key(score!)
  // Half of the first press.
  now += 35
  // Of the twelve presses up to the count of 11, this one is not heard: it comes 35 milliseconds
  // after Enter in the other field. At 185, the same key counts.
  key(golds!)
  now += 150
  key(golds!)
  key(golds!, '9')
  tap(next!)
  // A digit comes between two presses of Next, and the second is heard at the same instant in
  // spite of `data-once`.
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
    // jsdom passes a click on the label on as another click on the box. That one has to get
    // through to check it, while the tap 300 milliseconds later must not uncheck it.
    tap(document.querySelector('label')!)
    expect(document.querySelector('input')!.checked).toBe(true)
  }
})

test.each([
  ['what now takes back what it did', '<button>Welcome</button>', say('Cancel the check-in'), 1],
  ['what calls the next archer', '<button data-once>Next</button>', stay, 3],
  ['what confirms card after card', '<button data-once>Confirm 256 points</button>', say('Confirm 270 points'), 3],
])('whoever goes on pressing twice a second, %s', (_name, markup, change, times) => {
  document.body.innerHTML = `<main>${markup}</main>`
  const heard = vi.fn()
  document.querySelector('main')!.addEventListener('click', heard)
  const button = document.querySelector('button')!
  now += 10_000
  // Presses fall at 0, 500, 1000, 1500 and 2000. Three heard means 0, 1000 and 2000, so an ignored
  // press does not prolong the wait there. One heard means that it does, as 1000 is past the 750
  // that suffice after a pause.
  for (let press = 0; press < 5; press++) {
    tap(button)
    change(button)
    now += 500
  }
  expect(heard).toHaveBeenCalledTimes(times)
})

test.each([
  ['on a card that takes scores, each but the half of one', '<div data-scores tabindex="0"></div>', 3],
  ['on a card that would be confirmed unread, the first', '<div data-scores data-once tabindex="0"></div>', 1],
  ['in a field, each but the half of one', '<input>', 3],
  ['on a stepper, all', '<button>+</button>', 4],
])('hears of four quick Enters, %s', (_name, markup, times) => {
  document.body.innerHTML = `<main>${markup}</main>`
  const heard = vi.fn()
  document.querySelector('main')!.addEventListener('keydown', heard)
  now += 10_000
  // The Enters come at 0, 35, 185 and 335 milliseconds. Where three are heard, the one at 35 is
  // left out; the stepper hears that one too.
  for (const wait of [0, 35, 150, 150]) {
    now += wait
    key(document.querySelector('main')!.firstElementChild!)
  }
  expect(heard).toHaveBeenCalledTimes(times)
})

test('a browser that fills in a name presses a key without one', () => {
  document.body.innerHTML = '<main><input></main>'
  const problem = vi.fn()
  window.addEventListener('error', problem)
  // A plain `Event` has no `key`. What a listener throws does not reach `send`: jsdom reports it
  // as an `error` event on the window.
  send(new Event('keydown', { bubbles: true }), document.querySelector('input')!)
  expect(problem).not.toHaveBeenCalled()
})

test('where Enter only saves what is chosen, it does so as soon as its card is there', () => {
  document.body.innerHTML = '<main><input></main><div role="dialog"><form><input></form></div>'
  const heard = vi.fn()
  const [search, target] = document.querySelectorAll('input')
  target!.addEventListener('keydown', heard)
  for (const isHasty of [false, true]) {
    document.querySelector('form')!.toggleAttribute('data-hasty', isHasty)
    now += 10_000
    key(search!)
    now += 35
    key(target!)
    now += 150
    key(target!)
    // `heard` counts across both rounds: neither Enter gets through without `data-hasty`, not even
    // at 185 milliseconds, and one does with it.
    expect(heard).toHaveBeenCalledTimes(Number(isHasty))
  }
})

test('digits that nothing takes press no button by their Enter', () => {
  document.body.innerHTML = '<main><button>1/4 final</button></main>'
  const heard = vi.fn()
  const button = document.querySelector('button')!
  button.addEventListener('keydown', ({ key }) => key === 'Enter' && heard())
  // A match is saved, and gives the focus back, while the next total is being typed.
  for (const typedOn of [button, document.body]) {
    // The Enter at the same instant as the digit is ignored, and so is the one 300 milliseconds
    // later, whether the digit went to the button or to the page. 750 after the last key, the
    // button acts.
    for (const wait of [10_000, 300]) {
      now += wait
      key(typedOn, '2')
      key(button)
    }
    now += 300
    key(button)
    expect(heard).not.toHaveBeenCalled()
  }
  now += 750
  key(button)
  expect(heard).toHaveBeenCalledOnce()
  now += 750
  // Enlarges the page.
  send(new KeyboardEvent('keydown', { bubbles: true, key: '0', ctrlKey: true }), button)
  key(button)
  expect(heard).toHaveBeenCalledTimes(2)
})
