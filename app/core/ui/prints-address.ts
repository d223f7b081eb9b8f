import type { PrintId } from '../prints/catalog'
import type { Router } from './router/router'

/** Where a printout is made, with its choices made already; nothing where the user may not go there. */
export function printsAddress(router: Pick<Router, 'accessTo'>, doc: PrintId, choices: Record<string, string> = {}) {
  const address = `/prints?${new URLSearchParams({ doc, ...choices })}`
  return router.accessTo(address) === 'open' ? `#${address}` : undefined
}
