import { setTimeout as pause } from 'node:timers/promises'
import type { BrowserWindow } from './browser-window'
import { openLink } from './open-link'

/** A page that is loaded anew is away for a moment, and a browser that has to start first takes a while. */
const AWAY_SECONDS = 60

/**
 * Shows the page in the browser that the user has, where none opens a window of its own. Nobody tells when its last tab is
 * closed: it counts as such once no page has been there for a while. Seconds in which the machine slept do not.
 */
export function showInUsualBrowser(address: string, hasPages: () => boolean): BrowserWindow {
  let isClosed = false
  async function watch() {
    for (let away = 0; away < AWAY_SECONDS && !isClosed; away++) {
      await pause(1000)
      if (hasPages()) away = 0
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
