// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { html } from '../html'
import { ignoreSecondPresses } from '../second-press'
import { openChoiceDialog, openConfirmDialog } from './dialogs'
import { createModalController, type ModalOptions } from './modal'

ignoreSecondPresses()
/**
 * Called with two arguments, the second is the text; called with three, the third is. Placeholders
 * stay unfilled.
 */
const i18n = { t: (_key: string, variables: unknown, fallback = variables) => String(fallback) }

beforeEach(() => {
  // open() moves the focus in an animation frame, so a test that looks for it there first runs the
  // timers.
  vi.useFakeTimers()
  // jsdom lays nothing out, and a dialog only moves the focus among elements with a box.
  vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList)
  document.body.innerHTML = '<button id="opener">Open</button>'
  // open() remembers the focused element and close() returns to it, so a test needs one focused
  // beforehand.
  document.getElementById('opener')!.focus()
})
afterEach(() => vi.restoreAllMocks())

/**
 * Starts at the focused element and bubbles, so the modal's own listener hears it, or the
 * document's when the focus is on the body.
 */
const key = (name: string, options?: KeyboardEventInit) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...options }),
  )
const click = (selector: string) => document.querySelector<HTMLElement>(selector)!.click()
const pageHeld = () => document.body.classList.contains('mw-modal-open')

/**
 * Starts closed because its root is hidden. It has no `.mw-modal__title`, so two of these are not
 * taken for twins.
 */
function dialog(options?: ModalOptions) {
  const markup = html`
    <div class="mw-modal" hidden>
      <div data-mw-modal-overlay></div>
      <div role="dialog" tabindex="-1">
        <button disabled>Never</button><button class="first" data-mw-modal-close="cancel">Cancel</button><button class="last">OK</button>
      </div>
    </div>`
  // Adding instead of rewriting the body keeps the opener focused and earlier dialogs with their
  // listeners.
  document.body.insertAdjacentHTML('beforeend', String(markup))
  const controller = createModalController(document.body.lastElementChild as HTMLElement, options)
  return controller
}

test('keeps the focus inside while open, and gives it back', () => {
  // Points at the disabled button, which refuses the focus, so focusInside() falls back to the
  // first focusable one.
  const controller = dialog({ initialFocus: ':disabled' })
  controller.open()
  vi.runAllTimers()
  expect(document.activeElement!.className).toBe('first')
  // Shift+Tab on the first element wraps to the last, and Tab on the last wraps back. A dispatched
  // key moves no focus by itself, so the move comes from keepFocusInside().
  key('Tab', { shiftKey: true })
  expect(document.activeElement!.className).toBe('last')
  key('Tab')
  expect(document.activeElement!.className).toBe('first')
  key('Escape')
  expect(controller.isOpen).toBe(false)
  expect(document.activeElement!.id).toBe('opener')
})

test('has the browser ask before the window closes over what is typed in it', () => {
  // dispatchEvent() returns false once a listener has prevented the event, which is how
  // holdWindow() makes the browser ask.
  const isHeld = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  let hasUnsaved = false
  const controller = dialog({ hasUnsaved: () => hasUnsaved })
  controller.open()
  expect(isHeld()).toBe(false)
  hasUnsaved = true
  expect(isHeld()).toBe(true)
  // Still unsaved here, but closing takes the `beforeunload` listener off the window.
  controller.close()
  expect(isHeld()).toBe(false)
})

test('leaves the focus in the dialog below, or else on the screen, once the button that opened it is gone', () => {
  document.body.insertAdjacentHTML('beforeend', '<main tabindex="-1"></main>')
  const [below, above] = [dialog(), dialog()]
  below.open()
  vi.runAllTimers()
  // This button of the lower dialog has the focus when the upper one opens, and so becomes the
  // upper one's opener.
  const button = document.activeElement!
  above.open()
  vi.runAllTimers()
  // Focusing a detached element does nothing, so close() finds the focus on the body and looks for
  // another place: first the dialog below, then `main`.
  button.remove()
  document.getElementById('opener')!.remove()
  above.close()
  expect(document.activeElement!.getAttribute('role')).toBe('dialog')
  below.close()
  expect(document.activeElement!.localName).toBe('main')
})

test('hears its keys also when the focused button was disabled', () => {
  const [below, above] = [dialog(), dialog()]
  below.open()
  above.open()
  ;(document.activeElement as HTMLElement).blur()
  // With the focus on the body, the document listeners of both dialogs hear the key, and only the
  // topmost one acts.
  key('Tab')
  expect(document.activeElement!.className).toBe('first')
  ;(document.activeElement as HTMLElement).blur()
  key('Escape')
  expect([below, above].map(({ isOpen }) => isOpen)).toEqual([true, false])
  below.close()
})

test('goes with its screen, unless it is kept open', () => {
  const [plain, ofScreen] = [dialog(), dialog({ isOfScreen: true })]
  // Its refusal counts for a change of screen too, since leave() goes through close().
  const kept = dialog({ isOfScreen: true, onBeforeClose: () => false })
  for (const controller of [plain, ofScreen, kept]) controller.open()
  window.dispatchEvent(new Event('hashchange'))
  expect([plain, ofScreen, kept].map(({ isOpen }) => isOpen)).toEqual([true, false, true])
  // close() would be refused, but destroy() does not ask. The map of open dialogs outlives a test,
  // so none may stay in it.
  kept.destroy()
  plain.close()
})

test('holds the page until the last dialog closes', () => {
  const [one, other] = [dialog(), dialog()]
  one.open()
  // Opening twice counts once, so a single close() has to release it.
  one.open()
  other.open()
  one.close()
  expect(pageHeld()).toBe(true)
  other.destroy()
  expect(pageHeld()).toBe(false)
})

test('stays when the pressed button becomes the one that closes', () => {
  const controller = dialog()
  controller.open()
  const last = document.querySelector<HTMLElement>('.last')!
  // This runs after the capturing listener has read the button, still unmarked, and before the
  // bubbling one that closes. The first click therefore has no reason; the second reads the empty
  // mark as 'dismiss'.
  last.addEventListener('click', () => last.setAttribute('data-mw-modal-close', ''))
  last.click()
  expect(controller.isOpen).toBe(true)
  last.click()
  expect(controller.isOpen).toBe(false)
})

test('tells why it closes, and stays when asked to', () => {
  const onClose = vi.fn()
  const controller = dialog({ onClose, onBeforeClose: (reason) => reason !== 'overlay' })
  controller.open()
  click('[data-mw-modal-overlay]')
  // A press on the dialog itself is neither on the overlay nor on a closing button, so it has no
  // reason and onBeforeClose is not asked.
  click('[role=dialog]')
  expect(controller.isOpen).toBe(true)
  click('.first')
  expect(onClose.mock.calls).toEqual([['cancel']])
})

test.each([
  ['[data-role=confirm]', true],
  ['[data-mw-modal-close=cancel]', false],
  ['[data-mw-modal-close=dismiss]', false],
  ['[data-mw-modal-overlay]', false],
])('a click on %s answers %j', async (selector, confirmed) => {
  // Were the title read as markup, `<all>` would become an element and drop out of the text.
  const answer = openConfirmDialog({ i18n, title: 'Delete <all>?' })
  expect(document.querySelector('h2')!.textContent).toBe('Delete <all>?')
  click(selector)
  expect(await answer).toBe(confirmed)
  expect(document.querySelector('.mw-modal')).toBeNull()
})

test.each([
  [{}, 'confirm'],
  [{ danger: true }, 'cancel'],
  [{ danger: true, requireText: 'OPEN-27' }, 'retyped'],
])('a question with %j begins at its %s', async (options, place) => {
  const answer = openConfirmDialog({ i18n, ...options })
  vi.runAllTimers()
  // The confirm button and the field are told by their `data-role`, the cancel button by its
  // closing reason.
  const { role, mwModalClose } = (document.activeElement as HTMLElement).dataset
  expect(role ?? mwModalClose).toBe(place)
  click('[data-mw-modal-close=cancel]')
  await answer
})

/**
 * Carries a detail of 1 like a single mouse click, where the event of click() has 0.
 */
const press = (selector: string) =>
  document.querySelector(selector)!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))

test('asks the same of two things that come together', async () => {
  press('#opener')
  const answers = [1, 2].map(() => openConfirmDialog({ i18n, title: 'Take back?' }))
  // Nothing is awaited between the clicks, so the first question must leave the page within its
  // own click for `:last-child` to find the other.
  for (const _question of answers) click('.mw-modal:last-child [data-role=confirm]')
  expect(await Promise.all(answers)).toEqual([true, true])
})

test('opens once for two presses that both came before it', async () => {
  for (const _time of [1, 2]) press('#opener')
  // The second finds the first on top with the same title, opened a moment ago. It stays hidden
  // and waits for that one's 'close' event.
  const answers = [1, 2].map(() => openConfirmDialog({ i18n, title: 'Delete?' }))
  expect(document.querySelectorAll('.mw-modal:not([hidden])')).toHaveLength(1)
  click('.mw-modal:not([hidden]) [data-role=confirm]')
  // The twin hears 'dismiss' even though the first was confirmed, so the deletion is done once.
  expect(await Promise.all(answers)).toEqual([true, false])
  expect(document.querySelector('.mw-modal')).toBeNull()
})

test('confirms what has to be typed only once it is typed exactly', async () => {
  // Spaces around the text do not count, but capitals do: 'open-27' keeps the button disabled,
  // 'OPEN-27 ' enables it.
  const answer = openConfirmDialog({ i18n, requireText: ' OPEN-27 ' })
  const [field, button] = [
    document.querySelector('input')!,
    document.querySelector<HTMLButtonElement>('[data-role=confirm]')!,
  ]
  for (const [typed, disabled] of [
    ['open-27', true],
    ['OPEN-27 ', false],
  ] as const) {
    field.value = typed
    // Setting the value from code fires no event, so the input event is sent by hand.
    field.dispatchEvent(new Event('input', { bubbles: true }))
    expect(button.disabled).toBe(disabled)
  }
  button.click()
  expect(await answer).toBe(true)
})

test('answers the choice, with the note when one was asked for', async () => {
  const choices = [
    { label: 'Keep', value: 0 },
    { label: 'Replace', value: 1 },
  ]
  const plain = openChoiceDialog({ i18n, choices })
  click('[data-choice="0"]')
  expect(await plain).toBe(0)

  // Asking for a note turns the answer into an object, with the note trimmed.
  const noted = openChoiceDialog({ i18n, choices, note: { label: 'Reason', value: ' late ' } })
  click('[data-choice="1"]')
  expect(await noted).toEqual({ value: 1, note: 'late' })

  const left = openChoiceDialog({ i18n, choices, note: { label: 'Reason' } })
  click('[data-mw-modal-close=cancel]')
  expect(await left).toBeNull()
})
