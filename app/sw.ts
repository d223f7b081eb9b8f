// Keeps the page's own files at hand, so that it opens while the network is away. It never answers for the API.

interface InstallEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface FetchEvent extends Event {
  request: Request
  respondWith(answer: Promise<Response>): void
}

const CACHE = 'marwen-page'
const PAGE = new URL('./', self.location.href).href
/** Files that keep their names from release to release. */
const LASTING = [PAGE, `${PAGE}last-theme.js`, `${PAGE}page-config.js`]
/** Built files, whose names change with their content. */
const ASSETS = `${PAGE}assets/`

/** A file as the server has it now, else as it was last seen. */
async function openLasting(request: Request, address: string): Promise<Response> {
  const cache = await caches.open(CACHE)
  const last = await cache.match(address)
  try {
    const answer = await fetch(request)
    if (!answer.ok || answer.redirected) return answer
    const isNewRelease = address === PAGE && last && (await last.clone().text()) !== (await answer.clone().text())
    if (isNewRelease) await Promise.all((await cache.keys()).map((key) => cache.delete(key)))
    await cache.put(address, answer.clone())
    return answer
  } catch (error) {
    if (last) return last
    throw error
  }
}

async function openAsset(request: Request): Promise<Response> {
  const cache = await caches.open(CACHE)
  const kept = await cache.match(request)
  if (kept) return kept
  const answer = await fetch(request)
  if (answer.ok) await cache.put(request, answer.clone())
  return answer
}

/** Keeps what the page starts with. The browser loaded it before there was a worker to see it. */
async function keepPage() {
  const [page] = await Promise.all(LASTING.map((address) => openLasting(new Request(address), address)))
  const assets = (await page!.text()).matchAll(/assets\/[^"]+/g)
  await Promise.all([...assets].map(([path]) => openAsset(new Request(PAGE + path))))
}

self.addEventListener('install', (event) => (event as InstallEvent).waitUntil(keepPage()))
self.addEventListener('fetch', (event) => {
  const { request } = event as FetchEvent
  const address = request.url.split(/[?#]/)[0]!
  if (LASTING.includes(address)) (event as FetchEvent).respondWith(openLasting(request, address))
  else if (address.startsWith(ASSETS)) (event as FetchEvent).respondWith(openAsset(request))
})
