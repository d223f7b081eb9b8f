/** Letters that are no base letter with an accent, as people type them on a keyboard that lacks them. */
const SPELLED: Record<string, string> = { æ: 'ae', œ: 'oe', ß: 'ss', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' }

const ACCENTED = /[^\0-\x7f]+/g
const foldAccents = (letters: string) =>
  letters
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[æœßøłđðþı]/g, (letter) => SPELLED[letter]!)

/** Small letters of any script without accents. Most texts have few, and there may be thousands of texts. */
export const foldLetters = (text: string) => text.toLowerCase().replace(ACCENTED, foldAccents)

/** Folded letters, with one space in place of whatever parts words. */
export const normalizeSearchText = (text: string) =>
  foldLetters(text)
    .replace(/[^\p{L}\p{M}\p{N}#+.-]+/gu, ' ')
    .trim()

/** Tells whether every word that the user typed occurs in a text, which is normalized already. */
export function searchFor(typed: string): (searched: string) => boolean {
  const words = normalizeSearchText(typed).split(' ')
  return (searched) => words.every((word) => searched.includes(word))
}

/** Whether every word that the user typed occurs in one of the texts. */
export const isFound = (typed: string, texts: readonly string[]) =>
  searchFor(typed)(normalizeSearchText(texts.join(' ')))
