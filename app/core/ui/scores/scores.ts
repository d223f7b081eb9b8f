import { hearReader } from '../barcode-reader'
import { on, whileShown } from '../dom'
import { isCovered } from '../modal/modal'
import { placeBeside } from '../placement'
import { isSecondTap, takeEnter } from '../second-press'
import { cellAt, clear, confirm, erase, leave, type ScoreGrid, select, settle, step, touch, type, walk } from './entry'
import { isDigit, isScoreKey, keyOf } from './keys'
import { cellId } from './scores.view'

export interface BoundScores extends ScoreGrid {
  /** Draws the cells after each key. Only the given rows have changed, which matters where there are hundreds. */
  redraw: (rows: ReadonlySet<number | undefined>) => void
  /** What Enter does instead of going to the next row, such as calling the next archer; told whether it ends a number. */
  confirm?: (isTyped: boolean) => void
  /** What the left and right arrow keys do instead of going to the neighbour. */
  turn?: (by: 1 | -1) => void
  /** Takes a code from a barcode reader, which would else be typed into the cells. */
  scan?: (code: string) => void
  /** Told of a digit that no cell takes. */
  lose?: () => void
}

const ARROWS: Record<string, { down?: 1 | -1; right?: 1 | -1 }> = {
  ArrowUp: { down: -1 },
  ArrowDown: { down: 1 },
  ArrowLeft: { right: -1 },
  ArrowRight: { right: 1 },
}

/** What means something on a card beside scores. */
const MOVES = /^(Enter|Backspace|Delete|Tab|Arrow.+)$/

/**
 * Cells for scores, filled as in a spreadsheet by keyboard, or by a keypad. The screen lays them out as it likes, and
 * keeps where the user is typing:
 *
 *   vm.entry = createScoreEntry()
 *
 *   <table ${scoresAttributes(grid, t('…', 'Score card'))}>
 *     <tr role="row">…<td role="none">${renderScoreCell(cell, grid)}</td>…</tr>
 *   </table>
 *   ${renderKeypad(i18n, RING_KEYS)}
 *
 *   bindScores(root, () => ({ ...grid, cells, enter: (cell, value) => vm.save(cell, value), redraw }))
 *
 * The focus stays on the element around the cells, and the place in `entry`: whatever is drawn or saved meanwhile, the
 * next key finds its cell.
 */
export function bindScores(root: HTMLElement, describe: () => BoundScores) {
  const note = document.createElement('p')
  note.className = 'mw-score-note'
  note.role = 'status'
  const scores = () => root.querySelector<HTMLElement>('[data-scores]')

  const elementAt = ({ entry }: BoundScores) => entry.at && document.getElementById(cellId(entry, entry.at))

  /** Takes the note away once its cell moves from below it. */
  function hideOnScroll() {
    const hide = ({ target }: Event) => {
      const cell = elementAt(describe())
      if (!cell || (target as Node).contains(cell)) note.remove()
      else if (note.isConnected) hideOnScroll()
    }
    document.addEventListener('scroll', hide, { capture: true, once: true })
  }

  /** Brings the current cell into sight, and says beside it what became of it. */
  function showCurrent() {
    const grid = describe()
    const [element, text] = [elementAt(grid), cellAt(grid)?.note]
    element?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    if (!element || !text) return
    note.textContent = text
    root.append(note)
    placeBeside(note, element)
    hideOnScroll()
  }

  /** Does what a key or a click asks for. */
  function act<Answer>(work: (grid: BoundScores) => Answer): Answer {
    const grid = describe()
    const { entry } = grid
    const rows = new Set([entry.at?.row])
    const answer = work({
      ...grid,
      enter(cell, value) {
        rows.add(cell.row)
        grid.enter(cell, value)
      },
    })
    // By now the cells may be another archer's, with a number that waited half typed there.
    const shown = describe()
    if (entry.typed !== null) shown.typing?.(cellAt(shown)!, entry.typed)
    rows.add(entry.at?.row)
    shown.redraw(rows)
    note.remove()
    // Until then, others draw too: the page is laid out once for them all.
    requestAnimationFrame(showCurrent)
    return answer
  }

  /** Answers whether the key means anything here. */
  function press(grid: BoundScores, event: KeyboardEvent): boolean {
    const { shiftKey, repeat } = event
    const key = keyOf(event)
    const turn = grid.turn && ARROWS[key]?.right
    if (turn) {
      settle(grid)
      grid.turn!(turn)
    } else if (key in ARROWS) walk(grid, ARROWS[key]!)
    else if (key === 'Tab') return step(grid, shiftKey ? -1 : 1)
    // A key held down enters one value.
    else if (repeat) return true
    else if (key === 'Enter' && grid.confirm) {
      const isTyped = grid.entry.typed !== null
      settle(grid)
      grid.confirm(isTyped)
    } else if (key === 'Enter') confirm(grid)
    else if (key === 'Backspace') erase(grid)
    else if (key === 'Delete') clear(grid)
    else if (key === 'Escape' && grid.entry.typed !== null) {
      grid.entry.typed = null
      grid.typing?.(cellAt(grid)!, grid.entry.before)
    } else {
      const isTaken = key.length === 1 && type(grid, key)
      if (!isTaken && isDigit(event)) grid.lose?.()
      return isTaken
    }
    return true
  }

  function endTyping() {
    if (describe().entry.typed !== null) act(leave)
  }

  const reader = hearReader({
    isKnown: isScoreKey,
    type: (event) => act((grid) => press(grid, event)),
    scan(code) {
      // It may lead to another card: what is half typed belongs to this one.
      endTyping()
      describe().scan?.(code)
    },
  })

  function hear(event: KeyboardEvent) {
    const isTaken =
      (describe().scan && reader.hear(event)) ||
      (!event.ctrlKey && !event.metaKey && !event.altKey && act((grid) => press(grid, event)))
    if (isTaken) event.preventDefault()
  }
  on(root, 'keydown', '[data-scores]', (_scores, event) => hear(event))

  /** Types a key that nothing else takes, behind the number that somebody was typing before he has clicked elsewhere. */
  function takeKey(event: KeyboardEvent) {
    const card = scores()
    if (!card) return
    const grid = describe()
    const { entry, keys } = grid
    const cell = cellAt(grid)
    if (typeof keys === 'number' && cell?.state === 'unsaved' && entry.typed === null) {
      Object.assign(entry, { typed: cell.value, before: null })
    }
    card.focus({ preventScroll: true })
    takeEnter(card)
    hear(event)
  }
  // Whoever has clicked beside the cells types on.
  whileShown<KeyboardEvent>(root, document, 'keydown', (event) => {
    const card = scores()
    const target = event.target as Element
    // Clicks and new screens leave the focus to the title of the page.
    const isFree = card && target !== card && (target.contains(card) || target.matches('h1'))
    const isMeant = isScoreKey(event) || MOVES.test(event.key)
    // While a card is being saved, what comes is meant for the next one.
    const isOpen = card && !isCovered(card) && !card.closest('[inert]')
    if (isFree && isOpen && isMeant && !event.defaultPrevented) takeKey(event)
  })
  on(root, 'click', '[data-scores] .mw-score:not([aria-disabled])', ({ id }) => {
    reader.end()
    act((grid) => select(grid, grid.cells.find((cell) => cellId(grid.entry, cell) === id)!))
  })
  on<HTMLElement>(root, 'focusout', '[data-scores]', (scores) => {
    reader.end()
    note.remove()
    // Another window has come in front: what is half typed goes on afterwards.
    if (scores === document.activeElement) return
    endTyping()
  })

  // A second finger comes down before the first has left, and then there is no click.
  function pressKey({ dataset: { scoreKey = '' } }: HTMLElement) {
    reader.end()
    act((grid) => touch(grid, scoreKey))
  }
  on(root, 'pointerdown', '[data-score-key]', (key, event) => {
    event.preventDefault()
    if (event.button === 0 && !isSecondTap(event)) pressKey(key)
  })
  on(root, 'mousedown', '[data-score-key]', (_key, event) => event.preventDefault())
  on(root, 'click', '[data-score-key]', (key, { detail }) => {
    if (!detail) pressKey(key)
  })

  return {
    focus() {
      // The cells may be another archer's by now.
      if (cellAt(describe())?.note !== note.textContent) note.remove()
      scores()?.focus({ preventScroll: true })
    },
    /** Enters what is half typed, before a button of the screen goes elsewhere. */
    settle: () => act(settle),
    takeKey,
  }
}
