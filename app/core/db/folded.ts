const PLAIN = /^[ -~]*$/

/** A text as MariaDB compares it: `Été ` and `ETE` are one name there, and two on SQLite and in code. */
export const folded = (text: string) =>
  (PLAIN.test(text) ? text : text.normalize('NFD').replace(/\p{M}/gu, '')).trim().toUpperCase()
