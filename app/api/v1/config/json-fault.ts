const STRING = /"(?:[^"\\\p{Cc}]|\\(?:["\\/bfnrt]|u[\da-fA-F]{4}))*"/u.source
const NUMBER = /-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/.source

const NAME = new RegExp(`${STRING}\\s*:`, 'uy')
const SIMPLE = new RegExp(`(?:${STRING}|${NUMBER}|true|false|null)(?![\\w.])`, 'uy')

/**
 * The line on which a text stops being JSON. What the parser itself says of a fault quotes the text around it, and does not
 * always tell where that stands.
 */
export function faultyLine(text: string): number {
  let at = 0

  function takes(pattern: RegExp): boolean {
    at += /^\s*/.exec(text.slice(at))![0].length
    pattern.lastIndex = at
    const isThere = pattern.test(text)
    if (isThere) at = pattern.lastIndex
    return isThere
  }

  const takesList = (takesItem: () => boolean, end: RegExp) => {
    if (takes(end)) return true
    do if (!takesItem()) return false
    while (takes(/,/y))
    return takes(end)
  }
  const takesValue = (): boolean => {
    if (takes(/\{/y)) return takesList(() => takes(NAME) && takesValue(), /\}/y)
    return takes(/\[/y) ? takesList(takesValue, /\]/y) : takes(SIMPLE)
  }

  takesValue()
  return text.slice(0, at).split('\n').length
}
