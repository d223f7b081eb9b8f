import type { Field } from './fields'

type Mapping<Row> = Readonly<Record<string, readonly [column: keyof Row & string, field: Field]>>
type Columns<Fields extends Mapping<never>> = { [Name in keyof Fields]: Fields[Name][0] }
type Takes<Fields extends Mapping<never>> = { [Name in keyof Fields]: Fields[Name][1] }
type Values<Fields> = {
  -readonly [Name in keyof Fields]: Fields[Name] extends readonly [string, Field<infer Value>]
    ? Exclude<Value, undefined>
    : never
}

/** What is stored for a value: a number as low or high as its field allows. */
function storedAs(value: unknown, { schema }: Field): string | number {
  const { minimum = -Infinity, maximum = Infinity } = schema as { minimum?: number; maximum?: number }
  return typeof value === 'string' ? value : Math.min(maximum, Math.max(minimum, Number(value)))
}

/**
 * The fields of a record that stand in columns of a row, each said once: what an operation takes, the columns to select,
 * the values of a row, and the columns that a change of some values sets.
 */
export const mapped =
  <Row extends object>() =>
  <const Fields extends Mapping<Row>>(fields: Fields) => {
    type Column = Fields[keyof Fields][0]
    const all = Object.entries(fields)
    return {
      takes: Object.fromEntries(all.map(([name, [, field]]) => [name, field])) as Takes<Fields>,
      columns: Object.fromEntries(all.map(([name, [column]]) => [name, column])) as Columns<Fields>,
      valuesOf: (row: Pick<Row, Column>) =>
        Object.fromEntries(all.map(([name, [column, field]]) => [name, field.read(row[column])])) as Values<Fields>,
      changesOf: (values: Partial<Values<Fields>>) =>
        Object.fromEntries(
          all.flatMap(([name, [column, field]]) => {
            const value = field.read(values[name])
            return value === undefined ? [] : [[column, storedAs(value, field)]]
          }),
        ) as Partial<Pick<Row, Column>>,
    }
  }
