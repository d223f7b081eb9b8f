import type { SaveService } from '../services/save.service'
import { isLost, isPassing } from '../services/save-failures'

const PAUSE_MILLISECONDS = 10_000

interface Reading<Data> {
  saveService: Pick<SaveService, 'latest' | 'list' | 'onChange'>
  /** Only what others may have changed. */
  read: () => Promise<Data>
  show: (data: Data) => void
  pauseMilliseconds?: number
}

/**
 * Reads again what others enter: every ten seconds while the page is visible, and when its window comes back. So it does
 * once something is stored that an earlier screen has left waiting. Ends by itself once the element has left the page.
 */
export function keepCurrent<Data>(
  element: Element,
  { saveService, read, show, pauseMilliseconds = PAUSE_MILLISECONDS }: Reading<Data>,
) {
  const listening = new AbortController()
  let pause: ReturnType<typeof setTimeout> | undefined
  let isReading = false

  /** Without an answer, what stands on the screen is still the best that is known, and the next turn asks again. */
  function unlessPassing(error: unknown) {
    if (isLost(error) || isPassing(error)) return undefined
    listening.abort()
    throw error
  }

  async function refresh() {
    clearTimeout(pause)
    if (!element.isConnected) return listening.abort()
    if (isReading || document.hidden) return
    isReading = true
    const data = await saveService.latest(read).catch(unlessPassing)
    isReading = false
    if (data !== undefined && element.isConnected) show(data)
    pause = setTimeout(refresh, pauseMilliseconds)
  }

  /** Their answers go to a screen that is gone. */
  let left = saveService.list()
  function readOnceStored() {
    const now = saveService.list()
    const waiting = left.filter((save) => now.includes(save))
    if (waiting.length < left.length) refresh()
    left = waiting
  }
  if (left.length) saveService.onChange(element, readOnceStored)

  pause = setTimeout(refresh, pauseMilliseconds)
  window.addEventListener('focus', refresh, listening)
  window.addEventListener('visibilitychange', refresh, listening)
  window.addEventListener('online', refresh, listening)
}
