type Affinity = 'INTEGER' | 'REAL' | 'TEXT' | 'BLOB'

export interface Column<Kind extends Affinity = Affinity, Nullable extends boolean = boolean> {
  sqlite: Kind
  mysql: string
  nullable: Nullable
  /** The default as SQL text; a column that has none and may not be null must be given. */
  default?: string
  autoIncrement?: true
  /** Part of the primary key, which lists its columns in the table's order. */
  key?: true
  /** Part of the table's one further unique key, which MariaDB alone enforces. */
  unique?: true
}

export type Table = Record<string, Column>

/** How many characters the column takes. */
export const widthOf = ({ mysql }: Column) => Number(/VARCHAR\((\d+)\)/.exec(mysql)?.[1] ?? Number.POSITIVE_INFINITY)

/** A text as MariaDB keeps it in the column: no longer than that takes, and without halves of characters. */
export function textFor(column: Column, value: unknown): string {
  const text = String(value ?? '')
    .trim()
    .replace(/\p{Surrogate}/gu, '\ufffd')
  const width = widthOf(column)
  return text.length > width ? [...text].slice(0, width).join('') : text
}

/** The width of texts that stand under other names, each with its column. */
export const lengthsOf = (table: Table, columns: Readonly<Record<string, string>>): Record<string, number> =>
  Object.fromEntries(
    Object.entries(columns).flatMap(([name, column]) => {
      const width = widthOf(table[column]!)
      return Number.isFinite(width) ? [[name, width]] : []
    }),
  )

interface Values {
  INTEGER: number
  REAL: number
  TEXT: string
  BLOB: Uint8Array
}

type Value<C> =
  C extends Column<infer Kind, infer Nullable> ? Values[Kind] | (Nullable extends true ? null : never) : never

/** A table's row as both databases answer it. */
export type Row<T extends Table> = { [Name in keyof T]: Value<T[Name]> }

type Default = string | number | null | undefined
type Typed<Kind extends Affinity, D extends Default> = Column<Kind, D extends null ? true : false>

function column<Kind extends Affinity, D extends Default>(sqlite: Kind, mysql: string, fallback: D): Typed<Kind, D> {
  const nullable = (fallback === null) as D extends null ? true : false
  if (fallback == null) return { sqlite, mysql, nullable }
  return { sqlite, mysql, nullable, default: typeof fallback === 'number' ? `${fallback}` : `'${fallback}'` }
}

const integer =
  (mysql: string) =>
  <D extends number | null | undefined = undefined>(fallback?: D) =>
    column('INTEGER', mysql, fallback as D)

const textual =
  (mysql: string) =>
  <D extends string | null | undefined = undefined>(fallback?: D) =>
    column('TEXT', mysql, fallback as D)

// The last argument of a column is its default: null makes it nullable, and without one it has none.

export const i8 = integer('TINYINT')
export const u8 = integer('TINYINT UNSIGNED')
export const i16 = integer('SMALLINT')
export const u16 = integer('SMALLINT UNSIGNED')
export const i32 = integer('INT')
export const u32 = integer('INT UNSIGNED')

export const decimal = (precision: number, scale: number, fallback: number) =>
  column('REAL', `DECIMAL(${precision},${scale})`, fallback)

export const varchar = <D extends string | null | undefined = undefined>(length: number, fallback?: D) =>
  column('TEXT', `VARCHAR(${length})`, fallback as D)
export const text = textual('TEXT')
export const mediumText = textual('MEDIUMTEXT')

export const ZERO_DATE = '0000-00-00'
export const ZERO_TIME = '00:00:00'
export const ZERO_DATE_TIME = '0000-00-00 00:00:00'

export const date = textual('DATE')
export const time = textual('TIME')
export const dateTime = textual('DATETIME')
/** Filled by the database with the time of the insert. */
export const timestamp = () => ({ ...column('TEXT', 'TIMESTAMP', undefined), default: 'CURRENT_TIMESTAMP' })

/** Empty by default, as a byte array on both databases. */
export const blob = () => ({ ...column('BLOB', 'MEDIUMBLOB', undefined), default: "x''" })

export const key = <C extends Column>(column: C): C => ({ ...column, key: true })
export const unique = <C extends Column>(column: C): C => ({ ...column, unique: true })
export const autoIncrement = <C extends Column>(column: C): C => ({ ...column, autoIncrement: true })

type Characters<Text extends string> = Text extends `${infer First}${infer Rest}` ? First | Characters<Rest> : never
type Numbered<Pattern extends string, Mark extends string> = Pattern extends `${infer Head}#${infer Tail}`
  ? `${Head}${Mark}${Tail}`
  : never

export const DISTANCES = '12345678'

/** A column for each character of `marks`, which takes the place of the # in the column's name. */
export const each = <Marks extends string, Pattern extends string, C extends Column>(
  marks: Marks,
  pattern: Pattern,
  column: C,
) =>
  Object.fromEntries([...marks].map((mark) => [pattern.replace('#', mark), column])) as Record<
    Numbered<Pattern, Characters<Marks>>,
    C
  >
