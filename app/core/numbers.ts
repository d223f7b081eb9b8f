// Whole numbers as forms, files and other programs give them; what is no number counts as left out.

const numberOf = (value: unknown) => (value === null || value === '' ? Number.NaN : Math.trunc(Number(value)))

/** The first of the values that is a number, kept within the bounds; the last one always is. */
export const within = (least: number, most: number, ...values: unknown[]) =>
  Math.min(most, Math.max(least, values.map(numberOf).find(Number.isFinite)!))

export const atLeast = (least: number, ...values: unknown[]) => within(least, Number.POSITIVE_INFINITY, ...values)

/** The first of the values that is a number above 0. */
export const positive = (...values: unknown[]) => values.map(numberOf).find((value) => value > 0)
