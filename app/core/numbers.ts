// Whole numbers as forms, files and other programs give them; what is no number counts as left out.

function numberOf(value: unknown) {
  const number = value === null || value === '' ? Number.NaN : Math.trunc(Number(value))
  // Databases take nothing longer for a whole number.
  return Number.isSafeInteger(number) ? number : Number.NaN
}

/** The first of the values that is a number above 0. */
export const positive = (...values: unknown[]) => values.map(numberOf).find((value) => value > 0)

/** The first of the values that is a number, 0 among them. */
export const notNegative = (...values: unknown[]) => values.map(numberOf).find((value) => value >= 0)

/** In whole percent; 0 of nothing. */
export const percentOf = (part: number, whole: number) => (whole ? Math.round((part / whole) * 100) : 0)

/** The value as a number, which may stand below 0. */
export const integer = (value: unknown) => {
  const number = numberOf(value)
  return Number.isNaN(number) ? undefined : number
}
