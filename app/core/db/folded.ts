/** A text as MariaDB compares it: `Été ` and `ETE` are one name there, and two on SQLite and in code. */
export const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').trim().toUpperCase()
