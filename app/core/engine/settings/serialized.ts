// Ianseo's serialized form: that of its module parameters, and of its files. Strings tell their length in bytes, so it
// is read and written as binary text, in which each character stands for one byte.

/** A value in that form; `Leaf` is what its strings are read as. */
export type Serialized<Leaf> = null | boolean | number | Leaf | Serialized<Leaf>[] | { [key: string]: Serialized<Leaf> }

type Key = string | number

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
const INTEGER_KEY = /^-?(0|[1-9]\d*)$/
const BEYOND_ASCII = /[^\0-\x7f]/

export function bytesOf(binary: string): Uint8Array {
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < bytes.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}

/** As many as a call takes for arguments everywhere. */
const PART = 8192

export function binaryOf(value: string | Uint8Array): string {
  if (typeof value === 'string' && !BEYOND_ASCII.test(value)) return value
  const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : value
  let binary = ''
  for (let start = 0; start < bytes.length; start += PART) {
    binary += String.fromCharCode(...bytes.subarray(start, start + PART))
  }
  return binary
}

const utf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })

/** The text that the bytes stand for. Older programs wrote Latin-1, where each byte is a character by itself. */
export function textOf(binary: string): string {
  if (!BEYOND_ASCII.test(binary)) return binary
  try {
    return utf8.decode(bytesOf(binary))
  } catch {
    return binary
  }
}

const unexpectedEnd = () => new Error('Unexpected end of serialized payload.')
const invalidAt = (position: number) => new Error(`Invalid serialized payload at position ${position}.`)

/**
 * Reads the value that stands at the start of a binary text; fails on a malformed one. `read` makes a value of each
 * string, and is told the key under which it stands.
 */
export function unserialize<Leaf>(binary: string, read: (string: string, key: Key) => Leaf): Serialized<Leaf> {
  let cursor = 0

  function expect(character: string) {
    if (binary[cursor] !== character) throw invalidAt(cursor)
    cursor += 1
  }

  function until(delimiter: string): string {
    const end = binary.indexOf(delimiter, cursor)
    if (end < 0) throw unexpectedEnd()
    const part = binary.slice(cursor, end)
    cursor = end + 1
    return part
  }

  function number(delimiter: string): number {
    const start = cursor
    let whole = 0
    for (let digit = 0; digit >= 0 && digit <= 9; digit = binary.charCodeAt(cursor++) - 48) whole = 10 * whole + digit
    if (binary[cursor - 1] === delimiter && cursor > start + 1 && whole <= Number.MAX_SAFE_INTEGER) return whole
    cursor = start
    const digits = until(delimiter)
    if (!DECIMAL.test(digits)) throw invalidAt(start)
    return Number(digits)
  }

  function string(): string {
    const length = number(':')
    expect('"')
    const start = cursor
    cursor += length
    if (!(cursor <= binary.length)) throw new Error('Invalid serialized string length.')
    const content = binary.slice(start, cursor)
    expect('"')
    expect(';')
    return content
  }

  function readKey(): Key {
    const type = binary.slice(cursor, cursor + 2)
    cursor += 2
    if (type === 'i:') return number(';')
    if (type === 's:') return textOf(string())
    throw invalidAt(cursor - 2)
  }

  interface Row {
    keys: { key: Key; written: string }[]
    map: Record<Key, Serialized<Leaf>>
  }
  let latest: Row = { keys: [], map: {} }
  let isCopying = false

  /**
   * The rows of a table all have the same keys in the same order: wide ones are read in half the time as copies of the
   * one before. Answers as much of a row as begins like that one.
   */
  function copyLatest(count: number): Row {
    const { keys, map } = latest
    // A file could ask for any number of copies within each other.
    if (isCopying || keys.length !== count) return { keys: [], map: {} }
    const copy = { ...map }
    let alike = 0
    isCopying = true
    for (const { key, written } of keys) {
      if (!binary.startsWith(written, cursor)) break
      cursor += written.length
      copy[key] = value(key)
      alike += 1
    }
    isCopying = false
    return { keys: alike === count ? keys : keys.slice(0, alike), map: copy }
  }

  function array(): Serialized<Leaf> {
    const count = number(':')
    expect('{')
    const copy = copyLatest(count)
    if (count && copy.keys.length === count) {
      expect('}')
      latest = copy
      return copy.map
    }
    const { keys } = copy
    const items = keys.map(({ key }) => copy.map[key] as Serialized<Leaf>)
    while (keys.length < count) {
      const start = cursor
      const key = readKey()
      keys.push({ key, written: binary.slice(start, cursor) })
      items.push(value(key))
    }
    expect('}')
    if (keys.every(({ key }, index) => key === index)) return items
    const map = Object.fromEntries(keys.map(({ key }, index) => [key, items[index] as Serialized<Leaf>]))
    latest = { keys, map }
    return map
  }

  function value(key: Key): Serialized<Leaf> {
    const type = binary[cursor]
    if (type === undefined) throw unexpectedEnd()
    cursor += 1
    if (type === 'N') {
      expect(';')
      return null
    }
    cursor += 1
    if (type === 'b') return until(';') === '1'
    if (type === 'i' || type === 'd') return number(';')
    if (type === 's') return read(string(), key)
    if (type === 'a') return array()
    throw new Error(`Unsupported serialized type "${type}".`)
  }

  return value('')
}

/** In what the readers of such values differ. */
export interface Form {
  boolean(value: boolean): string
  key(key: string): string
}

export function serializeText(value: string | Uint8Array): string {
  const binary = binaryOf(value)
  return `s:${binary.length}:"${binary}";`
}
export const serializeInteger = (value: number | string) => `i:${value};`

/** Whole numbers as such, all other keys as texts. */
export const keyByKind = (key: string) => (INTEGER_KEY.test(key) ? serializeInteger(key) : serializeText(key))

/** The value as binary text. */
export function serialize(value: unknown, form: Form): string {
  if (value === null || value === undefined) return 'N;'
  if (typeof value === 'boolean') return form.boolean(value)
  if (typeof value === 'number') return Number.isSafeInteger(value) ? serializeInteger(value) : `d:${value};`
  if (value instanceof Uint8Array) return serializeText(value)
  if (typeof value !== 'object') return serializeText(String(value))
  const entries = Array.isArray(value)
    ? value.map((item, index) => serializeInteger(index) + serialize(item, form))
    : Object.entries(value).map(([key, item]) => form.key(key) + serialize(item, form))
  return `a:${entries.length}:{${entries.join('')}}`
}
