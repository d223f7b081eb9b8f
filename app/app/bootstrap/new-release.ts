import { isReplaced, openNewRelease } from '../../core/http/release'

/**
 * A page may stay open while its server gets a new release, for days on a phone. It starts anew at its next change of
 * screen, on the one that its user is going to, or earlier where a part that it needs is no longer there.
 */
export function followNewRelease() {
  window.addEventListener('vite:preloadError', openNewRelease)
  window.addEventListener('hashchange', () => isReplaced() && openNewRelease())
}
