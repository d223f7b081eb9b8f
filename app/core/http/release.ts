/** Names in each answer of the API the page that is served with it, by its first script. */
export const RELEASE_HEADER = 'Marwen-Release'

let served = ''

export function noteRelease({ headers }: Response) {
  served = headers.get(RELEASE_HEADER) || served
}

/** Whether the server has got another page since this one was opened. */
export function isReplaced(): boolean {
  const own = document.querySelector('script[src*="/assets/"]')?.getAttribute('src')
  return Boolean(own && served && !own.endsWith(served))
}

/** Opens the new page, once it is really there: a reload into nothing would be the last one. */
export async function startAnew() {
  const page = await fetch('./', { cache: 'no-store' })
    .then((answer) => (answer.ok ? answer.text() : ''))
    .catch(() => '')
  if (page.includes(served)) location.reload()
}
