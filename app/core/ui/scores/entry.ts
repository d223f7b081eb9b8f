export interface Place {
  row: number
  column: number
}

/**
 * What became of a value that was entered: it waits for Enter, cannot be right, is on its way, was refused, or was changed
 * by somebody else meanwhile.
 */
export type CellState = 'unsaved' | 'wrong' | 'saving' | 'refused' | 'changed'

export interface ScoreCell extends Place {
  /** As printed on a key; empty while nothing is entered. */
  value: string
  /** What screen readers call the place, such as "End 3, arrow 2". */
  label: string
  state?: CellState
  /** Why it was refused, or what stands there now. */
  note?: string
  disabled?: boolean
}

export type Ring = 'gold' | 'red' | 'blue' | 'black' | 'white' | 'miss'

/** A value that cells take, in the colour that it has on the target. */
export interface ScoreKey {
  label: string
  ring: Ring
}

/** Where the user is typing; the screen keeps it, so that it outlives every drawing. */
export interface ScoreEntry {
  /** Tells grids on one page apart. */
  name: string
  /** Nowhere once the last cell is filled, so that a further arrow overwrites none. */
  at: Place | null
  /** Typed but not entered yet: a "1" may become a "10", and a number has several digits. */
  typed: string | null
  /** A number that was typed there before and still waits: Escape goes back to it. */
  before: string | null
  /** The column in which Enter goes on. */
  home: number
  /** The last value moved on by itself, so that an Enter after it is no step of its own. */
  hasMovedOn: boolean
  /** Where the last Enter has left the user, or where he has begun since. */
  begunAt: Place | null
  /** Something was typed on this card; of arrows, since the last Enter. */
  hasTyped: boolean
}

export interface ScoreGrid {
  entry: ScoreEntry
  /** In the order of typing. */
  cells: readonly ScoreCell[]
  /** What the cells take: one of these values, or a number of so many digits. */
  keys: readonly ScoreKey[] | number
  /** The largest of these numbers. Behind one that no digit fits to, the keypad goes on by itself. */
  most?: number
  /** Keeps a value; the screen saves it, and shows its state in the cell. */
  enter: (cell: ScoreCell, value: string) => void
  /** Told each number while it is typed. Nothing in its place gives up all that was typed there. */
  typing?: (cell: ScoreCell, text: string | null) => void
}

const ring = (ring: Ring, labels: string): ScoreKey[] => labels.split(' ').map((label) => ({ label, ring }))

/** The keys of a face with ten rings. */
export const RING_KEYS: readonly ScoreKey[] = [
  ...ring('gold', 'X 10 9'),
  ...ring('red', '8 7'),
  ...ring('blue', '6 5'),
  ...ring('black', '4 3'),
  ...ring('white', '2 1'),
  ...ring('miss', 'M'),
]

export const createScoreEntry = (name = 'score'): ScoreEntry => ({
  name,
  at: null,
  typed: null,
  before: null,
  home: 0,
  hasMovedOn: false,
  begunAt: null,
  hasTyped: false,
})

const placeOf = ({ row, column }: Place): Place => ({ row, column })
const isAt = (place: Place, other: Place | null) => place.row === other?.row && place.column === other.column

export const cellAt = ({ cells, entry }: Pick<ScoreGrid, 'cells' | 'entry'>) =>
  cells.find((cell) => isAt(cell, entry.at))

/** Begins at the first cell without a value; a full card changes only where the user chooses a cell. */
export function startEntry({ entry, cells }: Pick<ScoreGrid, 'cells' | 'entry'>) {
  const first = cells.find(({ value, disabled }) => !value && !disabled)
  Object.assign(entry, createScoreEntry(entry.name))
  if (first) Object.assign(entry, { at: placeOf(first), begunAt: placeOf(first), home: first.column })
}

/**
 * Begins at the first number, to type over it. What somebody was typing there goes on: the number of a field that is
 * still open, or else the last one that waits.
 */
export function startNumbers({ entry, cells }: Pick<ScoreGrid, 'cells' | 'entry'>, isStillOpen = false) {
  const open = cells.filter(({ disabled }) => !disabled)
  const former = isStillOpen ? cellAt({ cells: open, entry }) : undefined
  const at = former ?? open.findLast(({ state }) => state === 'unsaved' || state === 'wrong') ?? open[0]
  Object.assign(entry, createScoreEntry(entry.name), at && { at: placeOf(at) })
  if (at?.state === 'unsaved') entry.typed = at.value
}

function enter({ enter, entry }: ScoreGrid, cell: ScoreCell, value: string) {
  entry.typed = null
  entry.hasTyped = true
  // What was refused is entered again.
  if (!cell.disabled && (value !== cell.value || cell.state)) enter(cell, value)
}

/** Enters what was typed so far. */
export function settle(grid: ScoreGrid) {
  const { entry, keys } = grid
  const [cell, typed] = [cellAt(grid), entry.typed]
  if (!cell || typed === null) return
  if (typeof keys === 'number' || keys.some(({ label }) => label === typed)) enter(grid, cell, typed)
  entry.typed = null
}

export function select(grid: ScoreGrid, place: Place) {
  settle(grid)
  Object.assign(grid.entry, { at: placeOf(place), begunAt: placeOf(place), home: place.column, hasMovedOn: false })
}

/** Goes on in the order of typing; answers whether there was a cell to go to. */
export function step(grid: ScoreGrid, by: 1 | -1): boolean {
  settle(grid)
  const { entry, cells } = grid
  const open = cells.filter((cell) => !cell.disabled || isAt(cell, entry.at))
  const position = open.findIndex((cell) => isAt(cell, entry.at))
  const next = position < 0 && by < 0 ? open.at(-1) : open[position + by]
  entry.hasMovedOn = false
  if (next) entry.at = placeOf(next)
  return Boolean(next)
}

/** After a value: from the last cell on, there is nothing left to fill. */
function moveOn(grid: ScoreGrid) {
  if (!step(grid, 1)) grid.entry.at = null
  grid.entry.hasMovedOn = true
}

/** Enters what was typed so far, since its user goes elsewhere. An arrow is over then: what comes is the next one. */
export function leave(grid: ScoreGrid) {
  if (typeof grid.keys === 'number') settle(grid)
  else moveOn(grid)
}

type Distance = (cell: ScoreCell) => number

/** How far a cell lies ahead in a direction, nearer rows before nearer columns; 0 when it does not. */
const alongRow =
  (from: Place, right: number): Distance =>
  (cell) =>
    cell.row === from.row ? Math.max(0, (cell.column - from.column) * right) : 0
const acrossRows =
  (from: Place, down: number): Distance =>
  (cell) =>
    (cell.row - from.row) * down > 0 ? Math.abs(cell.row - from.row) * 1000 + Math.abs(cell.column - from.column) : 0

function nearest(cells: readonly ScoreCell[], distanceOf: Distance): ScoreCell | undefined {
  let best: ScoreCell | undefined
  for (const cell of cells) {
    if (!cell.disabled && distanceOf(cell) && !(best && distanceOf(best) <= distanceOf(cell))) best = cell
  }
  return best
}

/** One cell in a direction, as the arrow keys go. Where there is none, what is half typed goes on. */
export function walk(grid: ScoreGrid, { down = 0, right = 0 }) {
  const { at } = grid.entry
  const next = at && nearest(grid.cells, down ? acrossRows(at, down) : alongRow(at, right))
  if (next) select(grid, next)
  else if (!at) step(grid, -1)
}

/** Enters a whole value and moves on, as a key of the keypad does. */
export function put(grid: ScoreGrid, value: string) {
  if (grid.entry.typed !== null) moveOn(grid)
  const cell = cellAt(grid)
  if (!cell) return
  enter(grid, cell, value)
  moveOn(grid)
}

/** Many type a miss as 0, and the innermost ring as X, also where their face calls it a 6 or a 10. */
function meant(character: string, labels: readonly string[]): string {
  if (character === '0' && !labels.includes('0')) return 'M'
  return character === 'X' && !labels.includes('X') ? labels[0]! : character
}

function changeNumber(entry: ScoreEntry, { state, value }: ScoreCell, text: string) {
  if (entry.typed === null) entry.before = state === 'unsaved' || state === 'wrong' ? value : null
  entry.typed = text
}

/** Takes one character from the keyboard; answers whether it means anything here. */
export function type(grid: ScoreGrid, character: string): boolean {
  const { entry, keys } = grid
  if (!entry.at) return false
  if (typeof keys === 'number') {
    if (!/^\d$/.test(character)) return false
    const [cell, typed] = [cellAt(grid), entry.typed ?? '']
    if (cell && typed.length < keys) changeNumber(entry, cell, typed + character)
    return true
  }
  const typed = entry.typed ?? ''
  const labels = keys.map(({ label }) => label)
  const capital = character.toUpperCase()
  const text = typed ? typed + capital : meant(capital, labels)
  const possible = labels.filter((label) => label.startsWith(text))
  if (possible.length === 1 && possible[0] === text) {
    entry.typed = null
    put(grid, text)
  } else if (possible.length) entry.typed = text
  else if (typed) {
    // The "1" before was an arrow of its own.
    moveOn(grid)
    return type(grid, character)
  }
  return possible.length > 0
}

/** Takes one key of the keypad, which has none to go on. */
export function touch(grid: ScoreGrid, label: string) {
  const { entry, keys, most } = grid
  if (!label) return erase(grid)
  if (typeof keys !== 'number') return put(grid, label)
  type(grid, label)
  if (most !== undefined && Number(`${entry.typed}0`) > most) moveOn(grid)
}

/** Empties the cell, and stays there. */
export function clear(grid: ScoreGrid) {
  const cell = cellAt(grid)
  if (cell) enter(grid, cell, '')
}

/** Takes back what is being typed, else the last value, whose place the next one takes. */
export function erase(grid: ScoreGrid) {
  const { entry, keys } = grid
  const cell = cellAt(grid)
  if (cell && typeof keys === 'number') changeNumber(entry, cell, (entry.typed ?? cell.value).slice(0, -1))
  else if (entry.typed !== null) entry.typed = null
  else if (cell?.value || step(grid, -1)) clear(grid)
}

/** Goes to the next row, in the column where this one was begun; after a value that moved on by itself it does nothing. */
export function confirm(grid: ScoreGrid) {
  const { entry, cells, keys } = grid
  if (entry.hasMovedOn) entry.hasMovedOn = false
  else if (entry.typed !== null && typeof keys !== 'number') {
    moveOn(grid)
    entry.hasMovedOn = false
  } else {
    const next = nearest(cells, acrossRows({ row: entry.at?.row ?? -1, column: entry.home }, 1))
    if (next) select(grid, next)
    else settle(grid)
  }
}

/**
 * Whether an Enter in the middle of an end only ends an arrow: a 1 that could become a 10, or each one, as many type
 * them. Behind several arrows it calls the next archer, although one of the end is missing.
 */
export function endsArrow(grid: ScoreGrid, isTyped: boolean): boolean {
  const { entry } = grid
  const { at, begunAt, hasMovedOn } = entry
  const isFirst = hasMovedOn && at !== null && isAt({ ...at, column: at.column - 1 }, begunAt)
  if (isTyped) step(grid, 1)
  entry.begunAt = entry.at
  const next = cellAt(grid)
  return Boolean((isTyped || isFirst) && next && next.column > 0 && !next.value)
}

/**
 * Where Enter leads behind a number: on, once one was typed on the card, also over those that stay. It calls the next
 * archer from an empty field, since many type scores alone, and from a card on which nothing was typed.
 */
export function numberBehind(grid: ScoreGrid): ScoreCell | undefined {
  const cell = cellAt(grid)
  if (!grid.entry.hasTyped || !cell?.value || cell.state === 'wrong') return undefined
  return grid.cells.find(({ column }) => column > cell.column)
}

/** Whether an Enter only ends the arrows before it, on a card that is not full yet. */
export function endsArrows(grid: ScoreGrid, isTyped: boolean): boolean {
  const { entry } = grid
  if (isTyped) step(grid, 1)
  const isBehindArrows = entry.hasTyped
  entry.hasTyped = false
  return isBehindArrows && grid.cells.some(({ value }) => !value)
}
