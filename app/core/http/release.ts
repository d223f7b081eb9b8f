/** Names in each answer of the API the page that is served with it, by its first script. */
export const RELEASE_HEADER = 'Marwen-Release'

let served = ''

export function noteRelease({ headers }: Response) {
  served = headers.get(RELEASE_HEADER) || served
}

const ownScript = () => document.querySelector('script[src*="/assets/"]')?.getAttribute('src')

/** Whether the server has got another page since this one was opened. */
export function isReplaced(): boolean {
  const own = ownScript()
  return Boolean(own && served && !own.endsWith(served))
}

/** Whether this page has missed a part while nobody answered. Some browsers never ask for that part again. */
let hasMissed = false

/** Safari even remembers after a reload which parts it could not load ahead, until they are asked for as files. */
const loadParts = () =>
  Promise.allSettled(
    [...document.querySelectorAll<HTMLLinkElement>('link[rel=modulepreload]')].map(({ href }) => fetch(href)),
  )

/** Opens the server's new page, if it has one. While nobody answers, a reload would lead nowhere. */
export async function openNewRelease() {
  const own = ownScript()
  const page = await fetch('./', { cache: 'no-store' })
    .then((answer) => (answer.ok ? answer.text() : ''))
    .catch(() => '')
  if (!own || !page) {
    hasMissed = true
    return
  }
  if (page.includes(own)) await loadParts()
  if (hasMissed || !page.includes(own)) location.reload()
}
