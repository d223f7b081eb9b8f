import type { Runtime } from '../../core/config'
import type { I18n } from '../../core/i18n/i18n'

/** Keeps the page itself at hand while the network is away. The browser may refuse; the system works without. */
export function registerServiceWorker({ runtime }: { runtime: Runtime }) {
  if (runtime !== 'web' || !('serviceWorker' in navigator)) return
  navigator.serviceWorker.register('./sw.js').catch(() => {})
}

/** Keeps all texts and guides of the user's language at hand, too. */
export function keepLanguage({ runtime, i18n }: { runtime: Runtime; i18n: I18n }) {
  if (runtime !== 'web' || !('serviceWorker' in navigator)) return
  const keep = async (language: string) => {
    const { active } = await navigator.serviceWorker.ready
    active?.postMessage({ language })
  }
  i18n.onChange(keep)
  keep(i18n.getLocale())
}
