import type { Runtime } from '../../core/config'

/** Keeps the page itself at hand while the network is away. The browser may refuse; the system works without. */
export function registerServiceWorker({ runtime }: { runtime: Runtime }) {
  if (runtime !== 'web' || !('serviceWorker' in navigator)) return
  const register = () => navigator.serviceWorker.register('./sw.js').catch(() => {})
  if (document.readyState === 'complete') register()
  else window.addEventListener('load', register, { once: true })
}
