// Small choices that belong to this browser. One that refuses to keep them forgets them when the page is left.

export function readKept(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function keep(key: string, value: string) {
  try {
    localStorage.setItem(key, value)
  } catch {
    // It then holds until the page is left.
  }
}

/** Those of the frame around the screens have their own corner. */
const keyOf = (name: string) => `marwen-shell.${name}`

export const readPreference = (name: string) => readKept(keyOf(name))
export const keepPreference = (name: string, value: string) => keep(keyOf(name), value)
