import { isGroup } from '../../records'

/** What a schema says of the values that another version may not know. */
export interface KnownValues {
  enum?: readonly unknown[]
  items?: KnownValues
  properties?: Readonly<Record<string, KnownValues>>
}

/** What whoever made the change had seen. Nothing of it is stored: an older web has only compared less. */
const SEEN = ['was', 'takenBack', 'shot', 'shown']

const isStored = (name: string, value: unknown) =>
  !SEEN.includes(name) && value !== undefined && value !== null && value !== ''

/**
 * Whether who knows just what `there` names would overlook something, and say that all went well. What this version does
 * not name itself says nothing.
 */
export function isOverlooked(sent: unknown, own: KnownValues = {}, there: KnownValues = {}): boolean {
  if (Array.isArray(sent)) return sent.some((item) => isOverlooked(item, own.items, there.items))
  // One that names no values takes any.
  if (!isGroup(sent)) return Boolean(own.enum?.includes(sent)) && there.enum?.includes(sent) === false
  return Object.entries(own.properties ?? {}).some(([name, schema]) => {
    const known = there.properties?.[name]
    return isStored(name, sent[name]) && (!known || isOverlooked(sent[name], schema, known))
  })
}
