import type { Services } from '../../core/ui/services'

/**
 * Reads the guides in the user's language once, so that the service worker keeps them: they are looked up standing on
 * the field, where there may be no network.
 */
export async function keepGuides({ runtime, i18n, docService }: Pick<Services, 'runtime' | 'i18n' | 'docService'>) {
  if (runtime !== 'web' || !('serviceWorker' in navigator)) return
  await navigator.serviceWorker.ready
  const edition = { locale: i18n.getLocale() }
  const { pages } = await docService.loadManifest(edition)
  for (const { id } of pages) {
    if (!(await caches.match(docService.addressOf(id, edition)))) await docService.loadPage(id, edition)
  }
}
