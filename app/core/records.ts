/** An object from outside, such as a request, a file or another program, whose fields nobody has checked yet. */
export type Fields = Readonly<Record<string, unknown>>

export const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null

/** The value, or an object without fields in place of anything else. */
export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {})

/** The object that a JSON text holds; one without fields where it holds none or is broken. */
export function parseRecord(text: string): Fields {
  try {
    return recordOf(JSON.parse(text))
  } catch {
    return {}
  }
}

/** Values by their names, rather than a list. */
export const isGroup = (value: unknown): value is Fields => isRecord(value) && !Array.isArray(value)

/** The fields of both, those of the later one where both have them; lists are taken whole. */
export function joinFields(earlier: Fields, later: Fields): Fields {
  const joined = Object.entries(later).map(([name, value]) => {
    const before = earlier[name]
    return [name, isGroup(value) && isGroup(before) ? joinFields(before, value) : value]
  })
  return { ...earlier, ...Object.fromEntries(joined) }
}

/** Whether two values say the same. Fields count in their order, and one without a value as left out. */
export const areAlike = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
