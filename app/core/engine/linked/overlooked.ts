import { isGroup } from '../../records'

/** What a schema says of the values that another version may not know. */
export interface KnownValues {
  enum?: readonly unknown[]
  items?: KnownValues
  properties?: Readonly<Record<string, KnownValues>>
}

/** What whoever made the change had seen, or wants an answer to. Nothing of it is stored: an older web only compares less. */
const NOT_STORED = ['was', 'takenBack', 'shot', 'shown', 'cancelled']

/** Forms send along what nobody has filled in. */
function isFilled(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(isFilled)
  if (isGroup(value)) return Object.values(value).some(isFilled)
  return value !== undefined && value !== null && value !== ''
}

/**
 * Whether who knows just what `there` names would overlook something, and say that all went well. What this version does
 * not name itself says nothing.
 */
export function isOverlooked(sent: unknown, own: KnownValues = {}, there: KnownValues = {}): boolean {
  if (Array.isArray(sent)) return sent.some((item) => isOverlooked(item, own.items, there.items))
  // Whoever names no values or fields takes any.
  if (!isGroup(sent)) return Boolean(own.enum?.includes(sent)) && there.enum?.includes(sent) === false
  const { properties } = there
  if (!properties) return false
  return Object.entries(own.properties ?? {}).some(([name, schema]) => {
    const isStored = !NOT_STORED.includes(name) && isFilled(sent[name])
    return isStored && (!properties[name] || isOverlooked(sent[name], schema, properties[name]))
  })
}
