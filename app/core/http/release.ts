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

/** Some browsers never ask again for a part that they could not load: the page starts anew at the next that fails. */
let isAskedAgain = false
export const noteAskedAgain = () => {
  isAskedAgain = true
}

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
    noteAskedAgain()
    return
  }
  if (page.includes(own)) await loadParts()
  if (isAskedAgain || !page.includes(own)) location.reload()
}
