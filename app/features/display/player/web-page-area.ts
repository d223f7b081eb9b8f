import { html } from '../../../core/ui/html'

const CHECK_MS = 15_000

/**
 * Frames a web page. It may ask its reader nothing: the whole player would stand still until somebody answered. A frame
 * does not tell that its page did not come, so its address is asked besides, and framed anew once it answers again.
 */
export function startWebPageArea(area: HTMLElement, url: string) {
  if (!url) return
  let isLost = false

  function load() {
    area.innerHTML =
      html`<iframe src="${url}" title="${url}" sandbox="allow-scripts allow-same-origin allow-forms" referrerpolicy="no-referrer"></iframe>`.toString()
  }

  async function check() {
    if (!area.isConnected) return
    const signal = AbortSignal.timeout(CHECK_MS)
    const answers = await fetch(url, { method: 'HEAD', mode: 'no-cors', referrerPolicy: 'no-referrer', signal }).then(
      () => true,
      () => false,
    )
    if (isLost && answers) load()
    isLost = !answers
    setTimeout(check, CHECK_MS)
  }
  load()
  check()
}
