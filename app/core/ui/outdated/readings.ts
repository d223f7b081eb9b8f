import { takeLeft } from '../../listeners'
import { sendPageEvent } from '../../page-events'

// Screens that could not be read again, each with when it was read last: the header says so for all of them.

interface Unread {
  readAt: number
  /** Why nobody has read it since. */
  problem: unknown
}

const unread = new Map<Unread, Element>()

/** Without a problem, the screen is current. */
export function noteReading(screen: Element, readAt: number, problem?: unknown) {
  for (const [known, element] of unread) if (element === screen) unread.delete(known)
  if (problem !== undefined) unread.set({ readAt, problem }, screen)
  sendPageEvent('marwen:read')
}

/** Of the screens on the page that could not be read again, the one that was read longest ago. */
export function oldestUnread(): Unread | undefined {
  takeLeft(unread)
  return [...unread.keys()].sort((one, other) => one.readAt - other.readAt)[0]
}
