// FIPS 180-4, for pages that came over plain http: there, browsers offer no digests.

const PRIMES = Array.from({ length: 312 }, (_, index) => index).filter(
  (number) => number > 1 && !Array.from({ length: number }, (_, by) => by).some((by) => by > 1 && number % by === 0),
)
/** The first 32 bits behind the point of a root. */
const fraction = (root: number) => Math.floor((root % 1) * 2 ** 32)
/**
 * The 64 primes up to 311 give one constant for each step of mixed; a smaller limit above would
 * leave the last steps without one.
 */
const ROUNDS = PRIMES.slice(0, 64).map((prime) => fraction(Math.cbrt(prime)))
const START = PRIMES.slice(0, 8).map((prime) => fraction(Math.sqrt(prime)))

const BLOCK = 64

/**
 * Rotates to the right. The result of | can be negative, so sums made from it go through >>> 0
 * before they are kept.
 */
const turned = (word: number, by: number) => (word >>> by) | (word << (32 - by))

/** The message, a single bit, zeros, and its length in bits, in whole blocks. */
function padded(message: Uint8Array): DataView {
  // Nine bytes are the least to add: one for the single bit, eight for the length. So 55 bytes
  // fill one block, as 55 + 9 = 64, while 56 need 65 and take two.
  const length = Math.ceil((message.length + 9) / BLOCK) * BLOCK
  const bytes = new Uint8Array(length)
  bytes.set(message)
  bytes[message.length] = 0x80
  const view = new DataView(bytes.buffer)
  view.setBigUint64(length - 8, BigInt(message.length) * 8n)
  return view
}

function mixed(state: readonly number[], block: DataView, offset: number): number[] {
  const words = Array.from({ length: 16 }, (_, index) => block.getUint32(offset + 4 * index))
  for (let index = 16; index < 64; index++) {
    const [early, late] = [words[index - 15]!, words[index - 2]!]
    const first = turned(early, 7) ^ turned(early, 18) ^ (early >>> 3)
    const second = turned(late, 17) ^ turned(late, 19) ^ (late >>> 10)
    // The sum stays far below 2 ** 53, so it is exact until >>> 0 cuts it to 32 bits.
    words.push((words[index - 16]! + first + words[index - 7]! + second) >>> 0)
  }
  let [a, b, c, d, e, f, g, h] = state as [number, number, number, number, number, number, number, number]
  for (const [index, word] of words.entries()) {
    const choice = (e & f) ^ (~e & g)
    const one = (h + (turned(e, 6) ^ turned(e, 11) ^ turned(e, 25)) + choice + ROUNDS[index]! + word) >>> 0
    const majority = (a & b) ^ (a & c) ^ (b & c)
    const two = ((turned(a, 2) ^ turned(a, 13) ^ turned(a, 22)) + majority) >>> 0
    ;[a, b, c, d, e, f, g, h] = [(one + two) >>> 0, a, b, c, (d + one) >>> 0, e, f, g]
  }
  // A new array each time, so START keeps its values for the next digest.
  return [a, b, c, d, e, f, g, h].map((word, index) => (word + state[index]!) >>> 0)
}

/** The digest in hexadecimal digits. */
export function sha256(message: Uint8Array): string {
  const view = padded(message)
  let state = START
  for (let offset = 0; offset < view.byteLength; offset += BLOCK) state = mixed(state, view, offset)
  // Without the padding a word such as 0xabcd would lose its leading zeros and shorten the digest.
  return state.map((word) => word.toString(16).padStart(8, '0')).join('')
}
