import type { Page } from 'playwright-core'

/** Marks when the first screen stands on each page that is opened from now on. */
export const markFirstScreen = (page: Page) =>
  page.addInitScript(() => {
    new MutationObserver((_changes, observer) => {
      if (!document.querySelector('h1')) return
      observer.disconnect()
      performance.mark('shown')
    }).observe(document, { childList: true, subtree: true })
  })
