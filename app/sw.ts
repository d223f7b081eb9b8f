// Keeps the page's own files at hand, so that it and all its screens open while the network is away. It never answers
// for the API.

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface FetchEvent extends Event {
  request: Request
  respondWith(answer: Promise<Response>): void
}
declare const clients: { claim(): Promise<void> }

/** The built files of this release, whose names change with their content, and their bytes. The build fills them in. */
declare const BUILT_FILES: Record<string, number>
/** Those that hold texts, by their language. */
declare const LANGUAGE_FILES: Record<string, Record<string, number>>

const CACHE = 'marwen-page'
const PAGE = new URL('./', self.location.href).href
/** Files that keep their names from release to release. */
const LASTING = [...['last-theme.js', 'page-config.js', 'release-info.json'].map((file) => PAGE + file), PAGE]
const pathTo = (file: string) => PAGE + file
const addressesOf = (files: Record<string, number> = {}) => Object.keys(files).map(pathTo)
const BUILT = addressesOf(BUILT_FILES)
const TEXTS = Object.values(LANGUAGE_FILES).flatMap(addressesOf)
const BYTES = new Map(
  [BUILT_FILES, ...Object.values(LANGUAGE_FILES)].flatMap((files) =>
    Object.entries(files).map(([file, bytes]) => [pathTo(file), bytes]),
  ),
)
/** Fonts and the like are kept once something has used them. */
const SCREENS = BUILT.filter((address) => /\.(?:js|css|json)$/.test(address))

/** Read with the page, in its reader's language. */
const GUIDES = `${PAGE}docs/`
/** Under which that language is remembered, for the next release. */
const READER = `${PAGE}language`

/** Where a connection closes early, some browsers take what has come of a file for all of it. */
async function isWhole(address: string, answer: Response) {
  const bytes = BYTES.get(address)
  return bytes === undefined || (await answer.clone().blob()).size === bytes
}

/** The worker of an earlier release, which answers until its last page is closed, may have kept half a file. */
async function kept(address: string) {
  const cache = await caches.open(CACHE)
  const file = await cache.match(address)
  return file && (await isWhole(address, file)) ? file : undefined
}

/** Whoever stands between, such as the sign-in page of a hall's network, leads elsewhere. */
const isOurs = ({ ok, redirected }: Response) => ok && !redirected

async function fetchAndKeep(address: string, cache: RequestCache = 'default'): Promise<Response> {
  const answer = await fetch(address, { cache })
  if (!isOurs(answer)) return answer
  if (await isWhole(address, answer)) {
    const files = await caches.open(CACHE)
    await files.put(address, answer.clone())
    return answer
  }
  // The browser may have kept that half itself.
  if (cache === 'default') return fetchAndKeep(address, 'reload')
  throw new Error(`${address} did not come whole`)
}

/** A file as the server has it now, else as it was kept. */
async function openLasting(request: Request, address: string): Promise<Response> {
  // The page itself is kept with its release alone: what it loads may not arrive any more.
  const asked = address === PAGE ? fetch(request) : fetchAndKeep(address)
  const answer = await asked.catch(() => undefined)
  // While the server starts anew, a proxy before it answers in its place.
  if (answer && answer.status < 500) return answer
  return (await kept(address)) ?? answer ?? asked
}

const openBuilt = async (address: string) => (await kept(address)) ?? fetchAndKeep(address)

/** A phone takes in the texts of its reader's language alone, and those whole. */
async function keepTexts(language: string) {
  const cache = await caches.open(CACHE)
  await cache.put(READER, new Response(language))
  for (const address of addressesOf(LANGUAGE_FILES[language])) await openBuilt(address)
}

const guideOf = (language: string, name: string) => `${GUIDES}v0.1/${language}/${name}.json`

async function keepGuides(language: string) {
  const list = await fetchAndKeep(guideOf(language, 'index'))
  const { pages }: { pages: { id: string }[] } = await list.json()
  for (const { id } of pages) await fetchAndKeep(guideOf(language, id))
}

async function keepLanguage(language: string) {
  await keepTexts(language)
  if (!(await kept(guideOf(language, 'index')))) await keepGuides(language)
}

/** Takes in a release, one file after the other to leave the network to the user, and the page itself last. */
async function keepRelease() {
  const language = await (await kept(READER))?.text()
  if (language) {
    await keepTexts(language)
    await keepGuides(language).catch(() => {})
  }
  for (const address of [...SCREENS, ...LASTING]) {
    if (SCREENS.includes(address) && (await kept(address))) continue
    const answer = await fetchAndKeep(address)
    if (!isOurs(answer)) throw new Error(`${address} is missing`)
  }
}

/** By now no page of the last release is open. */
async function dropLastRelease() {
  const cache = await caches.open(CACHE)
  const current = [...LASTING, ...BUILT, ...TEXTS, READER]
  const old = (await cache.keys()).filter(({ url }) => !current.includes(url) && !url.startsWith(GUIDES))
  await Promise.all(old.map((request) => cache.delete(request)))
  // The first page of all was loaded before there was a worker to see it.
  await clients.claim()
}

self.addEventListener('message', (event) => {
  const { data } = event as MessageEvent<{ language: string }>
  ;(event as MessageEvent & WorkerEvent).waitUntil(keepLanguage(data.language).catch(() => {}))
})
self.addEventListener('install', (event) => (event as WorkerEvent).waitUntil(keepRelease()))
self.addEventListener('activate', (event) => (event as WorkerEvent).waitUntil(dropLastRelease()))
self.addEventListener('fetch', (event) => {
  const { request } = event as FetchEvent
  const address = request.url.split(/[?#]/)[0]!
  if (LASTING.includes(address) || address.startsWith(GUIDES))
    (event as FetchEvent).respondWith(openLasting(request, address))
  else if (address.startsWith(`${PAGE}assets/`)) (event as FetchEvent).respondWith(openBuilt(address))
})
