import { setTimeout as pause } from 'node:timers/promises'
import type { BrowserWindow } from './browser-window'
import { openLink } from './open-link'

/** A browser that has to start first takes a while. */
const START_SECONDS = 300
/** A page that is loaded anew is away for a moment. */
const AWAY_SECONDS = 20

/**
 * Shows the page in the browser that the user has, where none opens a window of its own. Nobody tells when its last tab is
 * closed: it counts as such once no page has been there for a while. Seconds in which the machine slept do not.
 */
export function showInUsualBrowser(address: string, hasPages: () => boolean): BrowserWindow {
  let isClosed = false
  async function watch() {
    for (let left = START_SECONDS; left > 0 && !isClosed; left--) {
      await pause(1000)
      if (hasPages()) left = AWAY_SECONDS
    }
    return null
  }
  return {
    browser: null,
    show: () => openLink(address),
    async close() {
      isClosed = true
    },
    closed: watch(),
  }
}
