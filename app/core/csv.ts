const MARK = '\uFEFF'

/** A line break would end the row for most programs, and any of these the cell. */
function cellOf(text: string) {
  const line = text.replace(/\s*[\r\n]+\s*/g, ' ')
  return /[;,"\t]/.test(line) ? `"${line.replaceAll('"', '""')}"` : line
}

/** Rows as spreadsheet programs open them by a double click. */
export const csvOf = (rows: readonly (readonly string[])[], separator: ';' | ',' = ';') =>
  MARK + rows.map((cells) => cells.map(cellOf).join(separator)).join('\r\n')

/** The cells of a row, without the quotes around them. */
export function cellsIn(line: string, separator: string): string[] {
  const cells: string[] = []
  let cell = ''
  let isQuoted = false
  for (let place = 0; place < line.length; place++) {
    const sign = line[place]!
    if (isQuoted) {
      if (sign !== '"') cell += sign
      else if (line[place + 1] === '"') cell += line[++place]
      else isQuoted = false
    } else if (sign === separator) {
      cells.push(cell.trim())
      cell = ''
    } else if (sign === '"' && !cell.trim()) {
      cell = ''
      isQuoted = true
    } else cell += sign
  }
  return [...cells, cell.trim()]
}

/** A name of a person or club: an apostrophe keeps spreadsheet programs from running what somebody has registered as. */
export const nameCell = (name: string) => (/^[=+@\t-]/.test(name) ? `'${name}` : name)
/** The name without that apostrophe. */
export const nameIn = (cell: string) => cell.replace(/^'(?=[=+@\t-])/, '')
