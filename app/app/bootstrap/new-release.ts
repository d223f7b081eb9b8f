/**
 * A page may stay open while its server gets a new release, which no longer has the parts that this page loads later.
 * It then starts anew, on the screen that it was going to.
 */
export function followNewRelease() {
  window.addEventListener('vite:preloadError', async () => {
    const entry = document.querySelector('script[src*="/assets/"]')?.getAttribute('src')
    // Without an answer the network is away, of which the user reads in the screen's place.
    const served = await fetch('./', { cache: 'no-store' })
      .then((answer) => (answer.ok ? answer.text() : ''))
      .catch(() => '')
    if (entry && served && !served.includes(entry)) location.reload()
  })
}
