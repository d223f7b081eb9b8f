import { binaryOf, keyByKind, serialize, serializeInteger, serializeText, textOf, unserialize } from './serialized'

/** A structured value kept in `ModulesParameters`, in the text form that Ianseo reads and writes. */
export type ParamValue = null | boolean | number | string | ParamValue[] | ParamMap
export interface ParamMap {
  [key: string]: ParamValue
}

const SERIALIZED = /^([asidb]:|N;$)/

/** Reads the value that stands at the start of the text; fails on malformed text. */
export const unserializeIanseoValue = (text: string): ParamValue => unserialize<string>(binaryOf(text), textOf)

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

/** The text to store. Booleans become 0 and 1, since Ianseo reads its own form of false back as true. */
export const encodeModuleParam = (value: unknown): string =>
  textOf(serialize(value, { boolean: (flag) => serializeInteger(flag ? 1 : 0), key: keyByKind }))

/** The form of the tournament's options column: booleans stay booleans, and every key of a map is a text. */
export const serializeIanseoValue = (value: unknown): string =>
  textOf(serialize(value, { boolean: (flag) => `b:${flag ? 1 : 0};`, key: serializeText }))
