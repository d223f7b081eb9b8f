/** Nothing that is imported has more. */
export const MOST_COLUMNS = 64

const MARK = '\uFEFF'

/** What spreadsheet programs would run, or have already been kept from it. */
const FORMULA = /^'*\s*[=+@\t-]/

/** The text of a cell without the apostrophe that keeps it from running. */
export const plainText = (cell: string) => (cell.startsWith("'") && FORMULA.test(cell) ? cell.slice(1) : cell)

/** A line break would end the row for most programs, and any of these the cell. */
function cellOf(value: string | number) {
  if (typeof value === 'number') return String(value)
  const line = (FORMULA.test(value) ? `'${value}` : value).replace(/\s*[\r\n]+\s*/g, ' ')
  return /[;,"\t]/.test(line) ? `"${line.replaceAll('"', '""')}"` : line
}

/** Rows as spreadsheet programs open them by a double click. No text runs as a formula; a number may be below 0. */
export const csvOf = (rows: readonly (readonly (string | number)[])[], separator: ';' | ',' = ';') =>
  MARK + rows.map((cells) => cells.map(cellOf).join(separator)).join('\r\n')

/** Within quotes, a quote stands twice. */
function endOfQuotes(line: string, start: number) {
  let end = line.indexOf('"', start)
  while (end >= 0 && line[end + 1] === '"') end = line.indexOf('"', end + 2)
  return end < 0 ? line.length : end
}

/** The cells of a row, without the quotes around them. */
export function cellsIn(line: string, separator: string): string[] {
  const cells: string[] = []
  const opening = /[^\S\t]*"/y
  let place = 0
  while (place <= line.length && cells.length < MOST_COLUMNS) {
    let quoted = ''
    opening.lastIndex = place
    if (opening.test(line)) {
      const end = endOfQuotes(line, opening.lastIndex)
      quoted = line.slice(opening.lastIndex, end).replaceAll('""', '"')
      place = end + 1
    }
    const next = line.indexOf(separator, place)
    const end = next < 0 ? line.length : next
    cells.push((quoted + line.slice(place, end)).trim())
    place = end + 1
  }
  return cells
}
