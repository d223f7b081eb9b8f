/** A text that a request's body holds; a list or an object in its place counts for nothing. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''
