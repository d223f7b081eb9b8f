import { ianseoTables } from '../../../core/db/schema'

export const textOf = (value: unknown) => String(value ?? '')

/** What is no number counts as the fallback; an empty text is 0. */
export function numberOf(value: unknown, fallback = 0): number {
  const number = value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : fallback
}

/** A value as the scripts of a set folder write it. */
export function phpValue(value: unknown): string {
  if (typeof value === 'boolean') return value ? '1' : '0'
  if (typeof value === 'number' && Number.isFinite(value)) return String(value)
  return `'${textOf(value).replace(/[\\']/g, '\\$&')}'`
}
export const phpText = (value: unknown) => phpValue(textOf(value))
export const phpNumber = (value: unknown, fallback?: number) => phpValue(numberOf(value, fallback))

/** A text that ends neither the comment that it stands in nor the script. */
export const phpComment = (value: unknown) =>
  textOf(value)
    .replaceAll('*/', '* /')
    .replaceAll('?>', '? >')
    .replace(/[\r\n]+/g, ' ')

export const phpList = (values: readonly string[]) => `array(${values.join(', ')})`

/** These count when nobody says otherwise; the first two are texts in their tables. */
const UNLESS_SAID: Record<string, number> = { DivAthlete: 1, ClAthlete: 1, EcNumber: 1, SesAth4Target: 4 }

/** A column's value by the type that its table gives it: one edition may hold a number as a text. */
export function phpColumn(table: string, column: string, value: unknown): string {
  if (column in UNLESS_SAID) return phpNumber(value, UNLESS_SAID[column])
  const type = ianseoTables[table]![column]?.sqlite
  if (type === undefined) return phpValue(value)
  return type === 'TEXT' ? phpText(value) : phpNumber(value)
}

/** Only these can stand in a script; no table of Ianseo has others. */
const isColumnName = (name: string) => /^\w+$/.test(name)

/** The columns of a row that hold something, with their values. */
export const filledColumns = (table: string, row: object, skipped: readonly string[] = []) =>
  Object.entries(row)
    .filter(([column, value]) => isColumnName(column) && value != null && !skipped.includes(column))
    .map(([column, value]) => ({ column, value: phpColumn(table, column, value) }))

export function phpOptions(columns: ReturnType<typeof filledColumns>): string {
  if (!columns.length) return 'array()'
  return `array(\n${columns.map(({ column, value }) => `\t\t'${column}' => ${value},`).join('\n')}\n\t)`
}
