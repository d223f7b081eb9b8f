import { parseRecord, recordOf } from '../../core/records'

const KEY = 'marwen.doc.checklist'

/** By guide, and by the place of each item in its checklist. They stay in this browser. */
type Ticks = Record<string, Record<string, boolean>>

function readTicks(): Ticks {
  try {
    return parseRecord(localStorage.getItem(KEY) ?? '') as Ticks
  } catch {
    return {}
  }
}

export function createTicks() {
  const ticks = readTicks()
  return {
    has: (pageId: string, item: number) => recordOf(ticks[pageId])[item] === true,
    toggle(pageId: string, item: number) {
      const own = recordOf(ticks[pageId])
      ticks[pageId] = { ...own, [item]: own[item] !== true } as Ticks[string]
      try {
        localStorage.setItem(KEY, JSON.stringify(ticks))
      } catch {
        // It then holds as long as the visit.
      }
    },
  }
}
