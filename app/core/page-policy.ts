/** The page that opens recovery kits says by itself what may run in it. */
export const RECOVERY_POLICY = "frame-ancestors 'self'"

/** What the browser lets the page run and who may frame it; both hosts send it along. */
export const PAGE_POLICY =
  "script-src 'self' 'wasm-unsafe-eval'; worker-src 'self' blob:; object-src 'none'; base-uri 'none'; frame-ancestors 'self'"
