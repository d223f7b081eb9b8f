const KEY = 'marwen-shell.sidebar-collapsed'

/** Whether the user left the menu collapsed; undefined when never chosen or when the browser keeps nothing. */
export function readCollapsed(): boolean | undefined {
  try {
    const stored = localStorage.getItem(KEY)
    return stored === '1' || stored === '0' ? stored === '1' : undefined
  } catch {
    return undefined
  }
}

export function storeCollapsed(collapsed: boolean) {
  try {
    localStorage.setItem(KEY, collapsed ? '1' : '0')
  } catch {
    // The choice then holds until the page is left.
  }
}
