/** Texts that Ianseo shows as they stand are kept as its pages hold them. */
export const textToHtml = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replace(/\r?\n/g, '<br>')

/**
 * The text of a page that Ianseo may have written. What a tag leaves behind is text, never markup. No expression looks
 * for an end from each of many beginnings: a text without any would hold the server up.
 */
export const htmlToText = (stored: string) =>
  stored
    .replace(/<(script|style)\b[^<>]*>[\s\S]*?(?:<\/\1\s*>|$)/gi, '')
    .replace(/<br\s*(?:\/\s*)?>/gi, '\n')
    .replace(/<\/(?:p|div|li|h\d)\s*>/gi, '\n')
    .replace(/<[^<>]*>/g, '')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

const LONGEST_URL = 255

/** The address of a web page; empty for anything that is none. */
export function cleanUrl(address: unknown): string {
  const url = String(address ?? '').trim()
  return /^https?:\/\/[^\s"'<>]+$/i.test(url) ? url.slice(0, LONGEST_URL) : ''
}

/** The number with which a value begins, as forms and Ianseo leave them. */
export function numberIn(value: unknown, otherwise = 0): number {
  const number = Number.parseInt(String(value ?? ''), 10)
  return Number.isNaN(number) ? otherwise : number
}

/** What a new one is called by itself: by the first number that no other has. */
export function numberedName(taken: readonly string[], nameOf: (number: number) => string): string {
  let number = 1
  while (taken.includes(nameOf(number))) number++
  return nameOf(number)
}
