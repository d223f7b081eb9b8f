import { isDigit } from './scores/keys'

/** So soon after a press, nobody has read what it has brought up. */
export const UNREAD_MILLISECONDS = 700
/** So soon after one, an Enter in a field is the same press of a hand that trembles. */
const SAME_PRESS_MILLISECONDS = 100
/** In pixels. */
const SAME_PLACE = 24

const CONTROLS = 'a, button, summary, label'
const TYPED_IN = 'input, select, textarea, [data-scores]'
const FIELDS = `${TYPED_IN}, [data-moves] button`
const FORMS = 'form, [role=dialog], main'
/** Where Enter only saves what is chosen: nobody has to read it first. */
const HASTY = '[data-hasty]'
/** What a second press would take back, or do to whoever is next. */
const ONCE = '[data-once], [target=_blank], summary, button[aria-expanded], [type=checkbox], label:has([type=checkbox])'

interface Press {
  control: Element
  /** What it said then: a button that says something else does something else. */
  said: string
  at: number
  /** Whether it has done what nobody wants twice in a row. */
  isEnough?: boolean
}

interface Tap extends Press {
  x: number
  y: number
  /** Where the control stood. */
  box: DOMRect
}

const saidBy = (control: Element) =>
  control.matches(CONTROLS) ? [control.textContent, control.ariaPressed, control.ariaExpanded].join() : ''

const isChanged = ({ control, said, isEnough }: Press) =>
  isEnough === true || control.closest(ONCE) !== null || saidBy(control) !== said

const controlOf = ({ target }: Event) => (target as Element).closest(CONTROLS) ?? (target as Element)

let tap: Tap | undefined
let enter: (Press & { form: Element | null }) | undefined
/** When Enter was pressed last, heard or not, and nothing else since. */
let enteredAt = Number.NEGATIVE_INFINITY
let isTwice = false
/** Digits were typed where nothing takes them: their Enter was meant for a field, too. */
let isAstray = false

/** Whether the last press was one more on the same control. */
export const isPressedTwice = () => isTwice

const isRepeated = (control: Element, at: number, press?: Press) =>
  control === press?.control && at - press.at < UNREAD_MILLISECONDS

/**
 * Whether a mouse or finger has pressed here a moment ago, and now meets what has come up since then. Steppers and saves
 * take every press; a control that must not says so by `data-once`.
 */
export function isSecondTap(event: MouseEvent): boolean {
  if (!tap || event.timeStamp - tap.at > UNREAD_MILLISECONDS) return false
  const control = controlOf(event)
  if (control === tap.control) return isChanged(tap)
  // Whoever has missed a button tries again at once.
  if (tap.control.contains(control)) return false
  const { clientX, clientY } = event
  const { x, y, box } = tap
  // Who is in a hurry presses one small button beside the other.
  const wasThere = clientX >= box.left && clientX <= box.right && clientY >= box.top && clientY <= box.bottom
  return wasThere && Math.hypot(clientX - x, clientY - y) < SAME_PLACE
}

/** Where Enter leads from field to field, or from an archer to his place, also those who are in a hurry. */
const formOf = (control: Element) => (control.matches(FIELDS) ? control.closest(FORMS) : null)

function isSecondEnter({ target, timeStamp, repeat }: KeyboardEvent): boolean {
  const control = target as Element
  const isSame = control === enter?.control
  const isText = control.matches('textarea')
  if (repeat) return !isSame || !isText
  const isField = control.matches(FIELDS) && !isText
  if (isField && timeStamp - enteredAt < SAME_PRESS_MILLISECONDS) return true
  if (!enter || timeStamp - enter.at > UNREAD_MILLISECONDS || (isField && control.closest(HASTY))) return false
  return isSame ? isChanged(enter) : !enter.form || enter.form !== formOf(control)
}

/** Tells that what a press has asked for comes up only now, and is read from now on. */
export function startReading() {
  for (const press of [tap, enter]) if (press) press.at = performance.now()
}

/** Tells that a card has taken the last Enter, which was pressed beside it. */
export function takeEnter(control: Element) {
  if (enter) Object.assign(enter, { control, said: saidBy(control), form: formOf(control) })
}

/** Tells that a press has brought a document, a file or a question: the second one brings no other, nor an answer. */
export function hearOnce() {
  for (const press of [tap, enter]) if (press) press.isEnough = true
}

function drop(event: Event, press?: Press) {
  event.preventDefault()
  event.stopImmediatePropagation()
  const control = controlOf(event)
  // Who goes on pressing has not read it yet. What leads from card to card only waits for its time.
  if (press && saidBy(control) !== press.said && !control.matches('[data-once]')) press.at = event.timeStamp
}

/** Whatever is typed in between is meant for what stands there. */
function hearKey(event: KeyboardEvent) {
  enter = undefined
  enteredAt = Number.NEGATIVE_INFINITY
  tap = undefined
  isTwice = false
  if (isDigit(event)) isAstray = !(event.target as Element).matches(TYPED_IN)
  else if (/^( |Tab|Arrow)/.test(event.key)) isAstray = false
}

function hearEnter(event: KeyboardEvent) {
  const { timeStamp: at } = event
  const control = event.target as Element
  const press = { control, said: saidBy(control), at, form: formOf(control) }
  if (isAstray && control.matches(CONTROLS)) {
    drop(event)
    enter = { ...press, isEnough: true }
  } else if (isSecondEnter(event)) drop(event, enter)
  else {
    isTwice = isRepeated(control, at, enter)
    enter = press
  }
  isAstray = false
  enteredAt = at
}

/** Keeps the second press of a hand that trembles, or of a double click by habit, from meeting what the first has brought up. */
export function ignoreSecondPresses() {
  /** The field of the label that was pressed, which the browser presses at once. */
  let passedOn: Element | null | undefined

  // Two thumbs on a keypad press without a click: that, too, is typed in between.
  window.addEventListener(
    'pointerdown',
    (event) => {
      if (controlOf(event) !== tap?.control && !isSecondTap(event)) tap = undefined
    },
    true,
  )

  // Else what has come up would have the focus, and hear the next Enter.
  window.addEventListener(
    'mousedown',
    (event) => {
      if (isSecondTap(event) && !(event.target as Element).matches(FIELDS)) event.preventDefault()
    },
    true,
  )

  window.addEventListener(
    'click',
    (event) => {
      const { target, timeStamp: at, clientX: x, clientY: y } = event
      const isPassedOn = target === passedOn
      passedOn = undefined
      // Keys press without a place.
      if (isPassedOn || !event.detail) return
      enter = undefined
      isAstray = false
      if (isSecondTap(event)) return drop(event, tap)
      const control = controlOf(event)
      isTwice = isRepeated(control, at, tap)
      tap = { control, said: saidBy(control), at, x, y, box: control.getBoundingClientRect() }
      if (control instanceof HTMLLabelElement && control.control !== target) passedOn = control.control
    },
    true,
  )

  window.addEventListener('keydown', (event) => (event.key === 'Enter' ? hearEnter(event) : hearKey(event)), true)
}
