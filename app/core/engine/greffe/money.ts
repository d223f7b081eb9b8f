/** Making one takes longer than writing a thousand amounts. */
const formats = new Map<string, Intl.NumberFormat | undefined>()

function formatOf(currency: string, language: string) {
  const key = `${currency} ${language}`
  if (!formats.has(key)) {
    try {
      formats.set(key, new Intl.NumberFormat(language, { style: 'currency', currency }))
    } catch {
      // Ianseo's field holds any text.
      formats.set(key, undefined)
    }
  }
  return formats.get(key)
}

/** The amount with its currency, as the language writes it. */
export const formatCents = (cents: number, currency: string, language: string): string =>
  formatOf(currency, language)?.format(cents / 100) ?? `${(cents / 100).toFixed(2)} ${currency}`

/** As it stands in a field: 12,50. */
export const writeAmount = (cents: number) => (Math.max(0, cents) / 100).toFixed(2).replace('.', ',')

const CURRENCY = /^(?:\p{Sc}|[A-Z]{3}|Fr\.?)\s*|\s*(?:\p{Sc}|[A-Z]{3}|Fr\.?|kr\.?|Kč|zł|Ft)$/gu
/** Thousands are parted by one sign, and cents by another. */
const AMOUNT = /^(\d*|\d{1,3}([ .,'’])\d{3}(?:\2\d{3})*)(?:([.,])(\d{0,2}))?$/

/**
 * A typed amount in cents; nothing where it cannot be told what is meant, such as by "1.250", which is a thousand to
 * some people and one to others.
 */
export function parseAmount(typed: string): number | undefined {
  const text = typed.replace(/\s+/g, ' ').trim().replace(CURRENCY, '')
  const [, whole = '', parting, point, cents = ''] = text.match(AMOUNT) ?? []
  if (!whole && !cents) return
  if (parting && parting === point) return
  if (/^\d+[.,]\d{3}$/.test(whole) && !point) return
  // A barcode reader has typed a licence.
  if (/^\d{7}/.test(whole)) return
  return 100 * Number(whole.replace(/\D/g, '')) + Number(cents.padEnd(2, '0'))
}

/** For something new at the desk: never the same twice, whoever makes it. */
export function newRecordId(): string {
  const random = crypto.getRandomValues(new Uint32Array(2))
  return Date.now().toString(36) + Array.from(random, (part) => part.toString(36)).join('')
}
