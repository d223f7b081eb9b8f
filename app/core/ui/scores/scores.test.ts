// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { find, redraw } from '../dom'
import { html } from '../html'
import {
  createScoreEntry,
  endsArrow,
  endsArrows,
  numberBehind,
  RING_KEYS,
  type ScoreCell,
  type ScoreGrid,
  select,
  startEntry,
} from './entry'
import { type BoundScores, bindScores } from './scores'
import { renderKeypad, renderScoreCell, scoresAttributes } from './scores.view'

/**
 * Answers with the default text, so labels appear as the views write them and no translations are
 * loaded.
 */
const i18n = { t: (_key: string, text?: unknown) => String(text) }
const COLUMNS = 3

/**
 * The tests share these, and open() sets them anew. A test may replace the cells at any time,
 * since they are read again for each key, but the entry must only be changed in place: the grid
 * keeps the object that open() made.
 */
let cells: ScoreCell[]
let entry: ScoreGrid['entry']
const saved = vi.fn()

/** Three ends of three arrows, filled from the values given. */
function open(values: string, { keys = RING_KEYS, ...more }: Partial<BoundScores> = {}) {
  // Positions count row by row, so the fifth value, position 4, lands in row 1, column 1. Fewer
  // values make fewer cells: "- - -" is a single row.
  cells = values.split(' ').map((value, position) => ({
    row: Math.floor(position / COLUMNS),
    column: position % COLUMNS,
    value: value === '-' ? '' : value,
    label: String(position),
  }))
  entry = createScoreEntry()
  // Must come before the first drawing, because the card marks the cell at entry.at.
  startEntry({ entry, cells })
  const grid = { i18n, entry, keys }
  const card = () =>
    html`<div ${scoresAttributes(grid, 'Card')}>${cells.map((cell) => renderScoreCell(cell, grid))}</div>`
  document.body.innerHTML =
    html`<main><div data-role="card">${card()}</div>${renderKeypad(i18n, keys)}</main>`.toString()
  // This function runs again for each key or click, so it hands out the cells of that moment. What
  // a test passes in `more` replaces the grid's own settings, but not enter and redraw, which
  // stand behind it.
  const scores = bindScores(document.querySelector('main')!, () => ({
    ...grid,
    cells,
    ...more,
    enter(cell, value) {
      saved(value)
      // Finds the cell by identity, so it has to come from the current array; one kept from before
      // an earlier change would match nothing, and the value would be lost.
      cells = cells.map((other) => (other === cell ? { ...cell, value } : other))
    },
    redraw: () => redraw(find(document, 'card'), card()),
  }))
  scores.focus()
  return scores
}

/**
 * Answers true if the card took the key: dispatchEvent gives false once a listener has prevented
 * the default. The event starts at whatever has the focus, so after a blur it reaches the card by
 * way of the document.
 */
const press = (key: string, more: KeyboardEventInit = {}) =>
  !document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }),
  )
const cap = (label: string) => document.querySelector<HTMLElement>(`[data-score-key="${label}"]`)!
/**
 * A MouseEvent has button 0 unless told otherwise, which the listener for pointerdown asks for.
 */
const touch = (label: string) => cap(label).dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }))
const shown = () => [...document.querySelectorAll('.mw-score')].map((cell) => cell.textContent || '-').join(' ')
/**
 * Gives -1 when no cell is selected, as on a card that has just been filled.
 */
const current = () => [...document.querySelectorAll('.mw-score')].findIndex((cell) => cell.ariaSelected === 'true')

// jsdom has no scrollIntoView, which is called for the current cell in the frame after each key.
Element.prototype.scrollIntoView = () => {}
beforeEach(() => saved.mockClear())

// The number at the end is the position of the cell that is current afterwards. In "Enter 9 Tab
// Enter 8", Enter leads from 0 to 3, the 9 moves on to 4, Tab to 5, and the second Enter to 6, the
// start of the next row, not to the column below; the 8 then leaves 7 current.
test.each([
  ['each value calls the next cell', 'X 9 M 0', 'X 9 M M - - - - -', 4],
  ['a 10 may have its 0 behind Shift', '1 Shift 0', '10 - - - - - - - -', 1],
  ['a 1 waits for the 0 of a 10', '1 0 1 1 0', '10 1 10 - - - - - -', 3],
  ['a 1 is an arrow once another value follows', '1 9', '1 9 - - - - - - -', 2],
  ['Enter confirms a 1', '1 Enter 5', '1 5 - - - - - - -', 2],
  ['an Enter after each value is no step of its own', '9 Enter 8 Enter 7 Enter 6', '9 8 7 6 - - - - -', 4],
  ['Enter goes to the next row, to the column where this one began', 'Enter 9 Tab Enter 8', '- - - 9 - - 8 - -', 7],
  ['arrows go to neighbours and stop at the edges', 'ArrowRight ArrowDown 7 ArrowUp ArrowUp 8', '- - 8 - 7 - - - -', 3],
  ['an arrow key that leads nowhere ends no value', '1 ArrowUp 0', '10 - - - - - - - -', 1],
  ['a value taken back leaves its place to the next', '9 8 7 Backspace Backspace 6', '9 6 - - - - - - -', 2],
  ['unknown letters and digits do nothing', 'Z 9 é', '9 - - - - - - - -', 1],
])('%s', (_name, keys, expected, place) => {
  open('- - - - - - - - -')
  for (const key of keys.split(' ')) press(key)
  expect([shown(), current()]).toEqual([expected, place])
})

test('an X is the innermost ring of a face without one', () => {
  const keys = ['6', '5', '4', '3', '2', '1', 'M'].map((label) => ({ label, ring: 'black' as const }))
  open('- - - - - - - - -', { keys })
  // The x becomes the 6, the highest value here, and the 0 a miss; the 9 is not on this face and
  // leaves its cell empty.
  for (const key of ['x', '5', '0', '9']) press(key)
  expect(shown()).toBe('6 5 M - - - - - -')
})

test('a full card changes only where a cell was chosen', () => {
  open('9 9 9 9 9 9 9 9 -')
  press('8')
  press('7')
  // Filling the last cell leaves none selected, so the 7 had nowhere to go until a click chose a
  // cell.
  expect([shown(), current()]).toEqual(['9 9 9 9 9 9 9 9 8', -1])
  document.querySelectorAll<HTMLElement>('.mw-score')[1]!.click()
  press('7')
  expect(shown()).toBe('9 7 9 9 9 9 9 9 8')
})

test('numbers are entered when their cell is left, and only if they changed', () => {
  open('28 - - - - - - - -', { keys: 3 })
  press('2')
  press('7')
  expect(saved).not.toHaveBeenCalled()
  press('Enter')
  // Going back over the 27 and away again without typing must not save it a second time.
  press('ArrowUp')
  press('ArrowDown')
  expect(saved.mock.calls).toEqual([['27']])
  expect(shown()).toBe('28 27 - - - - - - -')
})

test('the next digit begins a refused number anew, and Escape goes back to it', () => {
  const typing = vi.fn()
  open('2633 - - - - - - - -', { keys: 5, typing: (_cell, text) => typing(text) })
  cells = [{ ...cells[0]!, state: 'wrong' }, ...cells.slice(1)]
  // Cell 0 is filled already, so the place is set by hand to type over it.
  entry.at = { row: 0, column: 0 }
  for (const key of '26') press(key)
  press('Escape')
  // The first digit replaces 2633 instead of making 26332, and Escape reports the number that
  // stood there before.
  expect(typing.mock.calls.flat()).toEqual(['2', '26', '2633'])
})

test('the keypad goes on behind a number that no digit fits to', () => {
  open('- - - - - - - - -', { keys: 3, most: 30 })
  // With 30 as the most, even 280 would be too much, so the 3 goes into the next cell; the 7 from
  // the keyboard follows behind the 30 in the same way.
  for (const digit of '2830') touch(digit)
  press('7')
  expect([shown(), current()]).toEqual(['28 30 7 - - - - - -', 2])
})

test('takes digits from a French keyboard or a numeric block without Num Lock, and one value from a key held down', () => {
  open('- - - - - - - - -')
  press('ç', { code: 'Digit9' })
  press('ArrowRight', { code: 'Numpad6' })
  press('8')
  press('8', { repeat: true })
  expect(shown()).toBe('9 6 8 - - - - - -')
})

test('keypad and keyboard type into the same cell, whatever is drawn meanwhile', () => {
  open('- - - - - - - - -')
  press('1')
  // The 1 still waits for a 0, but the keypad's 10 is a whole value: the 1 stays an arrow, and the
  // 10 goes behind it.
  touch('10')
  cells = cells.map((cell) => ({ ...cell, state: cell.value ? 'saving' : undefined }))
  touch('M')
  press('X')
  // As a screen reader presses it.
  cap('').click()
  // The X is gone because the key with the empty label erases. Its click() carries a detail of 0,
  // which makes it count without a pointerdown.
  expect([shown(), current()]).toEqual(['1 10 M - - - - - -', 3])
})

test('leaves Enter to the screen that calls the next archer, and Tab out of the last cell', () => {
  // Looks at the moment of the call: the waiting 1 has to be entered before the next archer is
  // called.
  const confirm = vi.fn(() => expect(saved).toHaveBeenCalledWith('1'))
  open('9 9 9 9 9 9 9 9 -', { confirm })
  // The default is left to the browser, so that the focus can move on behind the card.
  expect(press('Tab')).toBe(false)
  press('1')
  press('Enter')
  expect(confirm).toHaveBeenCalledOnce()
})

test.each([
  ['behind each arrow', '9 Enter 1 Enter 8 Enter', 1],
  ['behind whole ends', '9 9 9 Enter 9 9 1 Enter', 2],
  ['behind two arrows of an end', '9 9 Enter', 1],
  ['on a full card', '9 9 9 9 9 9 9 9 9 Enter Enter', 2],
])('an Enter %s calls the next archer only behind an end', (_case, keys, times) => {
  const call = vi.fn()
  // Whatever endsArrow answers as true has used up the Enter; otherwise the next archer is called.
  // isTyped tells it that a value such as a 1 was still waiting when Enter came.
  const confirm = (isTyped: boolean) => endsArrow({ entry, cells, keys: RING_KEYS, enter: saved }, isTyped) || call()
  open('- - - - - - - - -', { confirm })
  for (const key of keys.split(' ')) press(key)
  expect(call).toHaveBeenCalledTimes(times)
})

test.each([
  ['each arrow, and once more', '9 Enter 1 Enter Enter', 1],
  ['two ends, and once more', '9 9 9 9 9 1 Enter Enter', 1],
  ['the last arrow of the card', '9 9 9 Enter 9 9 9 9 9 9 Enter', 1],
])('where cards are typed as a whole, an Enter behind %s calls the next archer', (_case, keys, times) => {
  const call = vi.fn()
  const confirm = (isTyped: boolean) => endsArrows({ entry, cells, keys: RING_KEYS, enter: saved }, isTyped) || call()
  open('- - - - - - - - -', { confirm })
  for (const key of keys.split(' ')) {
    // No call may have come before any of the keys, which leaves the last Enter as the one that
    // calls.
    expect(call).not.toHaveBeenCalled()
    press(key)
  }
  expect(call).toHaveBeenCalledTimes(times)
})

test.each([
  ['a score, and X behind golds that stay', '254 12 9', '2 5 1 Enter Enter 4 Enter', '251 12 4'],
  ['a score alone', '- - -', '2 5 1 Enter Enter', '251 - -'],
  ['nothing', '254 12 9', 'Enter', '254 12 9'],
])('Enter calls the next archer behind %s', (_case, values, keys, expected) => {
  const call = vi.fn()
  const confirm = () => {
    const grid = { entry, cells, keys: 5, enter: saved }
    const behind = numberBehind(grid)
    // While there is another number to visit, Enter selects it. In the first case it goes from 251
    // to the 12, which stays, then to the 9, which the 4 replaces, and only then calls.
    if (behind) select(grid, behind)
    else call()
  }
  open(values, { keys: 5, confirm })
  entry.at = { row: 0, column: 0 }
  for (const key of keys.split(' ')) {
    expect(call).not.toHaveBeenCalled()
    press(key)
  }
  expect(call).toHaveBeenCalledOnce()
  expect(shown()).toBe(expected)
})

test('whoever has clicked beside the cells goes on with his number, and the keys of French keyboards count there, too', () => {
  open('- - - - - - - - -', { keys: 5 })
  press('2')
  // Plays a screen that has kept the half typed 2 as unsaved. This state lets the next key go on
  // behind the 2 rather than begin a new number.
  cells = [{ ...cells[0]!, value: '2', state: 'unsaved' }, ...cells.slice(1)]
  ;(document.activeElement as HTMLElement).blur()
  press('-', { code: 'Digit6' })
  press('è', { code: 'Digit7' })
  expect(shown()).toBe('267 - - - - - - - -')
})

test('tells each number as it is typed, and goes on with it after another window was in front', () => {
  const typing = vi.fn()
  const turn = vi.fn()
  open('- - - - - - - - -', { keys: 5, typing, turn })
  press('2')
  // The card is still the active element here, as when another window comes in front, so the
  // typing is not ended and the 8 makes 28.
  document.activeElement!.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  press('8')
  press('Escape')
  expect(typing.mock.calls.map(([, text]) => text)).toEqual(['2', '28', null])
  press('ArrowRight')
  press('ArrowLeft')
  // With turn given, the left and right arrow keys call it and leave the place in the entry as it
  // was.
  expect([turn.mock.calls, current()]).toEqual([[[1], [-1]], 0])
})

test('a number that waited half typed belongs to the archer who is called, not to the one before', () => {
  const typing = vi.fn()
  open('- - - - - - - - -', {
    keys: 5,
    typing: ({ label }, text) => typing(label, text),
    // Changes the archer while the Enter is still being handled. The grid is asked for again
    // afterwards, so the 279 is told with the new label.
    confirm() {
      cells = cells.map((cell) => ({ ...cell, label: 'next archer' }))
      entry.typed = '279'
    },
  })
  press('Enter')
  expect(typing.mock.calls).toEqual([['next archer', '279']])
})

test('what is said beside a cell goes once a button of the screen has called another archer', async () => {
  const scores = open('2633 - - - - - - - -', { keys: 5 })
  cells = [{ ...cells[0]!, note: 'At most 360 here.' }, ...cells.slice(1)]
  entry.at = { row: 0, column: 0 }
  press('Escape')
  // Escape has nothing to take back, but the card is drawn all the same, and the note follows in
  // the next animation frame, for which this waits.
  await expect.poll(() => document.querySelector('.mw-score-note')?.textContent).toBe('At most 360 here.')
  // Whoever was called a moment ago gets the focus late.
  scores.focus()
  expect(document.querySelector('.mw-score-note')).not.toBeNull()
  // The focus compares the note on the page with that of the current cell, which has none from
  // here on.
  cells = cells.map(({ note: _note, ...cell }) => cell)
  scores.focus()
  expect(document.querySelector('.mw-score-note')).toBeNull()
})

// The columns are the text, the key that ends it, the codes scanned, the arrows saved and the
// place afterwards. X109 becomes X, 10 and 9, and its Tab then goes from 3 to 4.
test.each([
  ['@1005', 'Enter', ['@1005'], [], 0],
  ['0123456A-CL-S1F-1', 'Tab', ['0123456A-CL-S1F-1'], [], 0],
  ['X109', 'Tab', [], ['X', '10', '9'], 4],
  ['@', 'Enter', [], [], 3],
])('%s typed at once is a code, or arrows of a quick hand', (text, end, codes, arrows, place) => {
  const scan = vi.fn()
  open('- - - - - - - - -', { scan })
  for (const key of text) press(key)
  press(end)
  expect([scan.mock.calls.flat(), saved.mock.calls.flat(), current()]).toEqual([codes, arrows, place])
})

// Each stroke is the character, followed by the digit of its key if it has one: "à0" is an à on
// the key of the 0. The pause is the time between two strokes in milliseconds.
test.each([
  ['a hand on a French keyboard', '&1 à0 &1 à0 ç9 m', 70, [], '10 10 9 M'],
  ['a reader on one', '@0 1 0 0 5', 70, ['@1005'], '- - - -'],
  ['a licence read without a cable', '3 9 8 7 B', 70, ['3987B'], '- - - -'],
  ['digits that no hand types so fast', '3 9 8 7 6', 20, ['39876'], '- - - -'],
])('knows %s', (_who, typed, pause, codes, arrows) => {
  const scan = vi.fn()
  open('- - - - - - - - -', { scan })
  for (const [place, [key, digit]] of typed
    .split(' ')
    .map((stroke) => [...stroke])
    .entries()) {
    const code = digit ? `Digit${digit}` : ''
    const stroke = new KeyboardEvent('keydown', { key, code, bubbles: true, modifierAltGraph: key === '@' })
    // An event's own timeStamp cannot be set, so it is covered by a property: at a pause of 70,
    // the third stroke comes at 140.
    Object.defineProperty(stroke, 'timeStamp', { value: place * pause })
    document.activeElement!.dispatchEvent(stroke)
  }
  press('Enter')
  expect([scan.mock.calls.flat(), shown().split(' ').slice(0, 4).join(' ')]).toEqual([codes, arrows])
})

test('a sign on a key of digits is no score', () => {
  open('- - - - - - - - -')
  // Without AltGraph, this key would count by its place as a 0 and enter a miss.
  press('@', { code: 'Digit0', modifierAltGraph: true })
  expect(shown()).toBe('- - - - - - - - -')
})

test('what a hand types shows once no other key has followed at once, and stays on its card when a code is read', async () => {
  // What is half typed has to be entered before the code is passed on, as the code may lead to
  // another card.
  const scan = vi.fn(() => expect(entry.typed).toBeNull())
  open('- - - - - - - - -', { scan })
  // So fast rolls a hand over neighbouring keys.
  for (const key of 'XXXXX1') {
    press(key)
    await new Promise((after) => setTimeout(after, 60))
  }
  // Long enough without a key for the last 1 to reach its cell, where it still waits for a 0 when
  // the code begins.
  await new Promise((after) => setTimeout(after, 110))
  for (const key of ['@', '1', 'Enter']) press(key)
  expect(scan).toHaveBeenCalledWith('@1')
  expect(shown()).toBe('X X X X X 1 - - -')
  // A busy page hears of both at once.
  press('9')
  // The click has to let the 9 into cell 6 first and move the place afterwards; in the other
  // order, the 9 would land in the cell clicked.
  document.querySelectorAll<HTMLElement>('.mw-score')[1]!.click()
  press('8')
  press('Enter')
  expect(shown()).toBe('X 8 X X X 1 9 - -')
})
