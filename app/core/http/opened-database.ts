/**
 * Names in each answer of the API the database behind it. A page sends the name back that it got first: once its server
 * works on another database, the ids that this page knows mean others there, and it is refused.
 */
export const DATABASE_HEADER = 'Marwen-Database'
export const DATABASE_REPLACED = 'DATABASE_REPLACED'

let opened = ''

export function noteDatabase({ headers }: Response) {
  opened ||= headers.get(DATABASE_HEADER) ?? ''
}

/** The one that this page was opened on; empty on the desktop. */
export const openedDatabase = () => opened

/** What goes along with a request to the page's own server. */
export const whereOpened = (url: string) =>
  opened && globalThis.location && new URL(url, location.href).origin === location.origin
    ? { [DATABASE_HEADER]: opened }
    : undefined
