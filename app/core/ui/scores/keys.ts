/**
 * What a key means on a card. French keyboards have their digits behind Shift, so the row of digits counts by its place,
 * but for signs such as "@" on the same keys. So does the numeric block: its arrows would call other archers where Num Lock
 * is off.
 */
export function keyOf(event: KeyboardEvent): string {
  const { key, code } = event
  const isSign = () => event.altKey || event.getModifierState('AltGraph')
  const isDigit = /^Numpad\d$/.test(code) || (/^Digit\d$/.test(code) && /^\D$/.test(key) && !isSign())
  return isDigit ? code.slice(-1) : key
}

/** Together with Ctrl, Alt or the like, a digit enlarges the page or shows another one. */
export const isDigit = (event: KeyboardEvent) =>
  !event.ctrlKey && !event.metaKey && !event.altKey && /^\d$/.test(keyOf(event))

/** Whether cards take the key: a digit, an X or a miss. */
export const isScoreKey = (event: KeyboardEvent) => /^[\dXM]$/i.test(keyOf(event))
