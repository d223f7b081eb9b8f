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
