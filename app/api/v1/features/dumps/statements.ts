const QUOTES = `'"\``

/** What a comment that begins at this place ends with. */
function commentAt(text: string, at: number): string | undefined {
  if (text[at] === '#' || text.startsWith('--', at)) return '\n'
  return text.startsWith('/*', at) ? '*/' : undefined
}

async function* withLineEnd(parts: AsyncIterable<string>) {
  yield* parts
  yield '\n\n'
}

/**
 * Splits SQL into its statements. Comments in front of one stay with it; a piece that holds nothing but comments and
 * blanks is none.
 */
export async function* splitStatements(parts: AsyncIterable<string>): AsyncGenerator<string> {
  let text = ''
  let at = 0
  /** Ends the quoted run or the comment that `at` stands in. */
  let end = ''
  let isEmpty = true
  for await (const part of withLineEnd(parts)) {
    text += part
    let start = 0
    // What the last character means may depend on the next one.
    for (; at < text.length - 1; at++) {
      const character = text[at]!
      if (end) {
        if (character === '\\' && (end === "'" || end === '"')) at++
        else if (character === end[0] && text.startsWith(end, at)) {
          at += end.length - 1
          end = ''
        }
      } else if (character === ';') {
        if (!isEmpty) yield text.slice(start, at).trim()
        start = at + 1
        isEmpty = true
      } else if (character > ' ') {
        end = commentAt(text, at) ?? (QUOTES.includes(character) ? character : '')
        if (end === '*/') at++
        isEmpty &&= end === '\n' || end === '*/'
      }
    }
    text = text.slice(start)
    at -= start
  }
  if (!isEmpty) yield text.trim()
}
