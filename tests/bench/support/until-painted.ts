import type { Page } from 'playwright-core'

declare global {
  interface Window {
    /** Answers how long the page is busy with what somebody does until it is painted. */
    untilPainted: (act: () => void) => Promise<number>
  }
}

/** Lets measurements in the page call `untilPainted`. What the page puts off until later does not count. */
export const provideUntilPainted = (page: Page) =>
  page.evaluate(() => {
    const frame = () => new Promise(requestAnimationFrame)
    window.untilPainted = async (act) => {
      // What was put off before is done and painted by then.
      for (let frames = 0; frames < 3; frames++) await frame()
      const painted = new Promise<number>((done) => {
        requestAnimationFrame(() => {
          const start = performance.now()
          const { port1, port2 } = new MessageChannel()
          // This comes back once the picture is drawn.
          port1.onmessage = () => done(performance.now() - start)
          port2.postMessage('')
        })
      })
      const start = performance.now()
      act()
      return performance.now() - start + (await painted)
    }
  })
