import { openNewRelease } from '../../core/http/release'

/**
 * A page may stay open while its server gets a new release, which no longer has the parts that this page loads later.
 * It then starts anew, on the screen that it was going to.
 */
export function followNewRelease() {
  window.addEventListener('vite:preloadError', openNewRelease)
}
