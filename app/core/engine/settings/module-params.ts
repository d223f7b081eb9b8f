/** A structured value kept in `ModulesParameters`, in the text form that Ianseo reads and writes. */
export type ParamValue = null | boolean | number | string | ParamValue[] | ParamMap
export interface ParamMap {
  [key: string]: ParamValue
}

const SERIALIZED = /^([asidb]:|N;$)/
const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
const INTEGER_KEY = /^-?(0|[1-9]\d*)$/

const unexpectedEnd = () => new Error('Unexpected end of serialized payload.')
const invalidAt = (position: number) => new Error(`Invalid serialized payload at position ${position}.`)

function utf8Length(codePoint: number): number {
  if (codePoint < 0x80) return 1
  if (codePoint < 0x800) return 2
  return codePoint < 0x10000 ? 3 : 4
}

/** Reads the value that stands at the start of the text; fails on malformed text. */
export function unserializeIanseoValue(text: string): ParamValue {
  let cursor = 0

  function expect(character: string) {
    if (text[cursor] !== character) throw invalidAt(cursor)
    cursor += 1
  }

  function until(delimiter: string): string {
    const end = text.indexOf(delimiter, cursor)
    if (end < 0) throw unexpectedEnd()
    const part = text.slice(cursor, end)
    cursor = end + 1
    return part
  }

  function number(delimiter: string): number {
    const start = cursor
    const digits = until(delimiter)
    if (!DECIMAL.test(digits)) throw invalidAt(start)
    return Number(digits)
  }

  function string(): string {
    const length = number(':')
    expect('"')
    const start = cursor
    let bytes = 0
    while (cursor < text.length) {
      const codePoint = text.codePointAt(cursor)!
      if (bytes + utf8Length(codePoint) > length) break
      bytes += utf8Length(codePoint)
      cursor += codePoint > 0xffff ? 2 : 1
    }
    if (bytes !== length) throw new Error('Invalid serialized string length.')
    const content = text.slice(start, cursor)
    expect('"')
    expect(';')
    return content
  }

  function array(): ParamValue {
    const count = number(':')
    expect('{')
    const entries: [key: ParamValue, value: ParamValue][] = []
    while (entries.length < count) entries.push([value(), value()])
    expect('}')
    const isList = entries.every(([key], index) => key === index)
    // Built from entries, so that a key such as `__proto__` is data like any other.
    return isList ? entries.map(([, item]) => item) : Object.fromEntries(entries.map(([key, item]) => [key, item]))
  }

  function value(): ParamValue {
    const type = text[cursor]
    if (type === undefined) throw unexpectedEnd()
    cursor += 1
    if (type === 'N') {
      expect(';')
      return null
    }
    cursor += 1
    if (type === 'b') return until(';') === '1'
    if (type === 'i' || type === 'd') return number(';')
    if (type === 's') return string()
    if (type === 'a') return array()
    throw new Error(`Unsupported serialized type "${type}".`)
  }

  return value()
}

/** Reads a stored value: Ianseo's form, else the JSON of earlier versions, else the text itself. Never fails. */
export function decodeModuleParam(raw: unknown): ParamValue {
  const text = String(raw ?? '')
  if (SERIALIZED.test(text)) {
    try {
      return unserializeIanseoValue(text)
    } catch {
      // Not Ianseo's form after all.
    }
  }
  try {
    const value: ParamValue = JSON.parse(text)
    return value === null && text !== 'null' ? text : value
  } catch {
    return text
  }
}

/** Reads a text that should hold a map; anything else gives an empty one. */
export function unserializeIanseoMap(text: string): ParamMap {
  try {
    const value = unserializeIanseoValue(text.trim())
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : {}
  } catch {
    return {}
  }
}

interface Form {
  boolean(value: boolean): string
  key(key: string): string
}

const serializeText = (text: string) => `s:${new TextEncoder().encode(text).length}:"${text}";`
const serializeInteger = (value: number | string) => `i:${value};`

function serialize(value: unknown, form: Form): string {
  if (value === null || value === undefined) return 'N;'
  if (typeof value === 'boolean') return form.boolean(value)
  if (typeof value === 'number') return Number.isSafeInteger(value) ? serializeInteger(value) : `d:${value};`
  if (typeof value !== 'object') return serializeText(String(value))
  const entries = Array.isArray(value)
    ? value.map((item, index) => serializeInteger(index) + serialize(item, form))
    : Object.entries(value).map(([key, item]) => form.key(key) + serialize(item, form))
  return `a:${entries.length}:{${entries.join('')}}`
}

/** The text to store. Booleans become 0 and 1, since Ianseo reads its own form of false back as true. */
export const encodeModuleParam = (value: unknown): string =>
  serialize(value, {
    boolean: (flag) => serializeInteger(flag ? 1 : 0),
    key: (key) => (INTEGER_KEY.test(key) ? serializeInteger(key) : serializeText(key)),
  })

/** The form of the tournament's options column: booleans stay booleans, and every key of a map is a text. */
export const serializeIanseoValue = (value: unknown): string =>
  serialize(value, { boolean: (flag) => `b:${flag ? 1 : 0};`, key: serializeText })
