import type { HelpTexts } from '../help-tooltip/help-tooltip'

interface ActionParent {
  label: string
  hidden?: boolean
  /** Disables the children, too. */
  disabled?: boolean
  children?: ActionEntry[]
}

/** Does something, or unfolds its children below itself. */
export interface ActionItem extends ActionParent {
  type?: 'item'
  id: string
  /** A line drawing, such as `lucide-static/icons/plus.svg?raw`. */
  icon?: string
  danger?: boolean
  handler?: () => unknown
}

/** Has its children under its label. */
interface ActionSection extends ActionParent {
  type: 'section'
  children: ActionEntry[]
  help?: HelpTexts
}

/** A line between others. */
interface ActionSeparator {
  type: 'separator'
}

export type ActionEntry = ActionItem | ActionSection | ActionSeparator

const isSeparator = (entry?: ActionEntry) => entry?.type === 'separator'

/** The entries to be seen, each disabled with its parent; a separator stands only between others. */
export function shownEntries(entries: readonly ActionEntry[], isDisabled = false): ActionEntry[] {
  const shown = entries.flatMap((entry): ActionEntry[] => {
    if (entry.type === 'separator') return [entry]
    const disabled = isDisabled || entry.disabled
    const children = entry.children && shownEntries(entry.children, disabled)
    return entry.hidden || children?.length === 0 ? [] : [{ ...entry, disabled, children } as ActionEntry]
  })
  return shown.filter((entry, index) => {
    const next = shown[index + 1]
    return !isSeparator(entry) || (next && !isSeparator(next) && !shown.slice(0, index).every(isSeparator))
  })
}

export function findFeatureActionItem(entries: readonly ActionEntry[], id: string): ActionItem | undefined {
  for (const entry of entries) {
    if (entry.type === 'separator') continue
    const isFound = entry.type !== 'section' && entry.id === id
    const found = isFound ? entry : findFeatureActionItem(entry.children ?? [], id)
    if (found) return found
  }
}
