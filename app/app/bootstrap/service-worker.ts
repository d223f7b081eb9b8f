import type { Runtime } from '../../core/config'

/** Keeps the page itself at hand while the network is away. The browser may refuse; the system works without. */
export function registerServiceWorker({ runtime }: { runtime: Runtime }) {
  if (runtime !== 'web' || !('serviceWorker' in navigator)) return
  // After the page has loaded, so that the two do not compete.
  window.addEventListener('load', () => navigator.serviceWorker.register('./sw.js').catch(() => {}))
}
