import { inTime } from '../in-time'
import type { SaveService } from '../services/save.service'
import { leavingOf, untilReleased } from './dom'
import { noteReading } from './outdated/readings'

const PAUSE_MILLISECONDS = 10_000
/** Whoever froze may hold an answer back for minutes, and the next one comes at once. */
const PATIENCE_MILLISECONDS = 30_000
/** Whoever has not answered by then may not do so at all. */
const QUIET_MILLISECONDS = 5_000

const NO_ANSWER = 'No answer'

interface Reading<Data> {
  saveService: Pick<SaveService, 'latest' | 'list' | 'onChange'>
  /** Only what others may have changed. */
  read: () => Promise<Data>
  show: (data: Data) => void
  pauseMilliseconds?: number
}

/**
 * Reads again what others enter: every ten seconds while the page is visible, and when its window comes back. So it does
 * once something is stored that an earlier screen has left waiting. Whatever the answer, it goes on, and the header says
 * from when the screen is. Ends by itself once the element has left the page.
 */
export function keepCurrent<Data>(
  element: Element,
  { saveService, read, show, pauseMilliseconds = PAUSE_MILLISECONDS }: Reading<Data>,
) {
  const signal = leavingOf(element)
  let pause: ReturnType<typeof setTimeout> | undefined
  let isReading = false
  let readAt = Date.now()

  const note = (problem?: unknown) => noteReading(element, readAt, problem)

  async function readAgain() {
    const late = setTimeout(note, QUIET_MILLISECONDS, new DOMException(NO_ANSWER, 'TimeoutError'))
    try {
      const data = await inTime(saveService.latest(untilReleased(read)), PATIENCE_MILLISECONDS, NO_ANSWER)
      // Nothing where own saves have overtaken it each time.
      if (data !== undefined) readAt = Date.now()
      note()
      return data
    } catch (error) {
      note(error)
    } finally {
      clearTimeout(late)
    }
  }

  async function refresh() {
    clearTimeout(pause)
    if (!element.isConnected || isReading || document.hidden) return
    isReading = true
    const data = await readAgain()
    isReading = false
    pause = setTimeout(refresh, pauseMilliseconds)
    if (data !== undefined && element.isConnected) show(data)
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
  signal.addEventListener('abort', () => clearTimeout(pause))
  for (const event of ['focus', 'visibilitychange', 'online']) window.addEventListener(event, refresh, { signal })
}
