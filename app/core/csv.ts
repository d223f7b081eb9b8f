/** Nothing that is imported has more. */
export const MOST_COLUMNS = 64

const MARK = '\uFEFF'

/** A line break would end the row for most programs, and any of these the cell. */
function cellOf(text: string) {
  const line = text.replace(/\s*[\r\n]+\s*/g, ' ')
  return /[;,"\t]/.test(line) ? `"${line.replaceAll('"', '""')}"` : line
}

/** Rows as spreadsheet programs open them by a double click. */
export const csvOf = (rows: readonly (readonly string[])[], separator: ';' | ',' = ';') =>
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

/** A name of a person or club: an apostrophe keeps spreadsheet programs from running what somebody has registered as. */
export const nameCell = (name: string) => (/^[=+@\t-]/.test(name) ? `'${name}` : name)
/** The name without that apostrophe. */
export const nameIn = (cell: string) => cell.replace(/^'(?=[=+@\t-])/, '')
