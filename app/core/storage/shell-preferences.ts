/** Small choices that belong to this browser. One that refuses to keep them forgets them when the page is left. */
const keyOf = (name: string) => `marwen-shell.${name}`

export function readPreference(name: string): string | null {
  try {
    return localStorage.getItem(keyOf(name))
  } catch {
    return null
  }
}

export function keepPreference(name: string, value: string) {
  try {
    localStorage.setItem(keyOf(name), value)
  } catch {
    // It then holds until the page is left.
  }
}
