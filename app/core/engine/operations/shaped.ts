import { badRequest } from '../../errors'
import { isGroup } from '../../records'
import type { Schema } from './fields'

interface Shape {
  type?: string
  items?: Schema
  properties?: Readonly<Record<string, Schema>>
  additionalProperties?: Schema
}

const isThere = (value: unknown) => value !== null && value !== undefined

const isOf = (value: unknown, type?: string) => {
  if (type === 'array') return Array.isArray(value)
  return type === 'object' ? isGroup(value) : typeof value !== 'object'
}

function shapedIn(value: unknown, schema: Schema, name: string): unknown {
  const { type } = schema as Shape
  if (!type || !isThere(value)) return value
  if (!isOf(value, type)) throw badRequest(`Invalid ${name}`)
  return shaped(value, schema, name)
}

/**
 * A record or list whose values stores read by themselves, as its schema promises them: what is of another kind is
 * refused by its name.
 */
export function shaped(value: unknown, schema: Schema, name = 'value'): unknown {
  // It is compared with what is stored, just as it was read.
  if (name === 'was') return value
  const { items, properties = {}, additionalProperties } = schema as Shape
  // A list may stand for values by their places.
  const each = items ?? additionalProperties
  if (Array.isArray(value)) {
    if (!each) return value
    return value.filter((item) => isThere(item) || each.type !== 'object').map((item) => shapedIn(item, each, name))
  }
  if (!isGroup(value) || !(schema.properties || additionalProperties)) return value
  const fields = Object.entries(value).flatMap(([field, given]) => {
    const isNamed = Object.hasOwn(properties, field)
    const known = isNamed ? properties[field] : additionalProperties
    if (!isThere(given) && /array|object/.test(String(known?.type))) return []
    // Other programs send numbers for texts.
    const text = typeof given === 'number' && known?.type === 'string' ? String(given) : given
    return [[field, known ? shapedIn(text, known, isNamed ? field : name) : given]]
  })
  return Object.fromEntries(fields)
}
