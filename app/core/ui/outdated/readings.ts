import { sendPageEvent } from '../../page-events'

// When each screen on the page was read last, and what has gone wrong since: the header says so for all of them.

interface Reading {
  readAt: number
  /** Why it could not be read again. */
  problem?: unknown
}

const readings = new Map<Element, Reading>()

export function noteReading(screen: Element, reading: Reading) {
  readings.set(screen, reading)
  sendPageEvent('marwen:read')
}

/** Of all that could not be read again, what was read longest ago. */
export function oldestUnread(): Reading | undefined {
  for (const screen of readings.keys()) if (!screen.isConnected) readings.delete(screen)
  const unread = [...readings.values()].filter(({ problem }) => problem !== undefined)
  return unread.sort((one, other) => one.readAt - other.readAt)[0]
}
