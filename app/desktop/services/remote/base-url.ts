import { codedError } from '../../../core/errors'

/** Where a web edition lies, from whatever of its addresses somebody has copied. */
export function normalizeBaseUrl(typed = ''): string {
  const text = typed.trim()
  const address = (/^https?:\/\//i.test(text) ? text : `https://${text}`)
    .replace(/[?#].*$/, '')
    .replace(/\/+$/, '')
    .replace(/\/api\/v1(\/index\.php)?$/i, '')
    .replace(/\/index\.html$/i, '')
  if (!text || !URL.canParse(address)) throw codedError('BAD_URL', 'Adresse du Marwen web invalide.')
  const { protocol, host, pathname } = new URL(address)
  return `${protocol}//${host}${pathname.replace(/\/+$/, '')}`
}
