const QUOTES = `'"\``

export interface SqlStatement {
  sql: string
  /** The statement without its texts and comments, but for those that the database runs. */
  code: string
}

/** What a comment that begins at this place ends with. */
function commentAt(text: string, at: number): string | undefined {
  if (text[at] === '#' || text.startsWith('--', at)) return '\n'
  return text.startsWith('/*', at) ? '*/' : undefined
}

/** Names count as code, and so do comments that are meant for some versions of the database alone. */
const isCode = (text: string, at: number) => text[at] === '`' || /^\/\*M?!/.test(text.slice(at, at + 4))

async function* withLineEnd(parts: AsyncIterable<string>) {
  yield* parts
  yield '\n\n\n\n'
}

/**
 * Splits SQL into its statements. Comments in front of one stay with it; a piece that holds nothing but comments and
 * blanks is none.
 */
export async function* splitStatements(parts: AsyncIterable<string>): AsyncGenerator<SqlStatement> {
  let text = ''
  let at = 0
  /** Ends the quoted run or the comment that `at` stands in. */
  let end = ''
  let isEmpty = true
  let code = ''
  /** Where the code begins that is not noted yet; nowhere within a text or a comment. */
  let from: number | undefined = 0
  const take = () => {
    if (from !== undefined) code += `${text.slice(from, at)} `
    from = undefined
  }
  for await (const part of withLineEnd(parts)) {
    text += part
    let start = 0
    // What the last characters mean may depend on the next one.
    for (; at < text.length - 3; at++) {
      const character = text[at]!
      if (end) {
        if (character === '\\' && (end === "'" || end === '"')) at++
        else if (character === end[0] && text.startsWith(end, at)) {
          at += end.length - 1
          end = ''
          from ??= at + 1
        }
      } else if (character === ';') {
        take()
        if (!isEmpty) yield { sql: text.slice(start, at).trim(), code: code.trim() }
        start = at + 1
        from = start
        code = ''
        isEmpty = true
      } else if (character > ' ') {
        end = commentAt(text, at) ?? (QUOTES.includes(character) ? character : '')
        if (end && !isCode(text, at)) take()
        if (end === '*/') at++
        isEmpty &&= end === '\n' || end === '*/'
      }
    }
    text = text.slice(start)
    at -= start
    if (from !== undefined) from -= start
  }
  take()
  if (!isEmpty) yield { sql: text.trim(), code: code.trim() }
}
