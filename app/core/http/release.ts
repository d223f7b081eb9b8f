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

/** Opens the server's new page, if it has one. While nobody answers, a reload would lead nowhere. */
export async function openNewRelease() {
  const own = ownScript()
  const page = await fetch('./', { cache: 'no-store' })
    .then((answer) => (answer.ok ? answer.text() : ''))
    .catch(() => '')
  if (own && page && !page.includes(own)) location.reload()
}
