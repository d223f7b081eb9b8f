import { badRequest } from '../../errors'
import { isFileContent } from '../../files'
import { integer as integerNumber, notNegative, positive as positiveNumber } from '../../numbers'
import { type Fields, isRecord, recordOf } from '../../records'

/** A JSON schema, as the published description holds it. */
export type Schema = Readonly<Record<string, unknown>>

export const TEXT = { type: 'string' } as const
export const INTEGER = { type: 'integer' } as const
export const FLAG = { type: 'boolean' } as const

interface Scalars {
  string: string
  boolean: boolean
  integer: number
  number: number
}
type ScalarIn<Value> = {
  [Type in keyof Scalars]: [Extract<Value, Scalars[Type]>] extends [never] ? never : Type
}[keyof Scalars]
/** Lists or records beside other values are alternatives, which no single type names. */
type TypeOf<Value> = [Extract<Value, object>] extends [never] ? ScalarIn<Value> : never

type NamesIn<Value> = Value extends unknown ? keyof Value : never
type ValueIn<Value, Name> = Value extends unknown ? (Name extends keyof Value ? Value[Name] : never) : never

type ShapeOf<Value> = [Value] extends [readonly (infer Item)[]]
  ? { type?: 'array'; items?: SchemaOf<Item> }
  : [Value] extends [object]
    ? {
        type?: 'object'
        properties?: { readonly [Name in NamesIn<Value>]?: SchemaOf<ValueIn<Value, Name>> } & Record<string, Schema>
        additionalProperties?: boolean | SchemaOf<ValueIn<Value, NamesIn<Value>>>
      }
    : { type?: TypeOf<Value> | readonly [TypeOf<Value>, 'null'] }

/** The schema of a value that a store reads by itself: what it does not allow never gets there, so it allows all of it. */
export type SchemaOf<Value> = Schema & (unknown extends Value ? unknown : ShapeOf<NonNullable<Value>>)

/** Something that a request holds: how it is read, and what the published description says of it. */
export interface Field<Value = unknown> {
  read(given: unknown): Value
  schema: Schema
  required: boolean
}

interface Kind<Value> {
  /** One that must be there: without it the request is refused in these words. */
  (refusal: string, notes?: Schema): Field<Value>
  (notes?: Schema): Field<Value | undefined>
}

/** `read` answers nothing for what is no such value; that counts as left out. */
export function kind<Value>(schema: Schema, read: (given: unknown) => Value | undefined): Kind<Value> {
  const isThere = (value: Value | undefined) => value !== undefined && value !== ''
  return ((first: string | Schema = {}, notes: Schema = {}): Field<Value | undefined> => {
    const refusal = typeof first === 'string' ? first : undefined
    return {
      schema: { ...schema, ...(typeof first === 'string' ? notes : first) },
      required: refusal !== undefined,
      read(given) {
        const value = given === undefined || given === null ? undefined : read(given)
        if (refusal !== undefined && !isThere(value)) throw badRequest(refusal)
        return value
      },
    }
  }) as Kind<Value>
}

const textIn = (given: unknown) =>
  typeof given === 'string' || typeof given === 'number' ? String(given).trim() : undefined

/** A text without the blanks around it. One that is left out and an empty one are two things. */
export const text = kind({ type: 'string' }, textIn)
/** A text to the letter, such as a password. */
export const secret = kind({ type: 'string', format: 'password' }, (given) =>
  typeof given === 'string' ? given : undefined,
)
export const positive = kind({ type: 'integer', minimum: 1 }, (given) => positiveNumber(given))
export const whole = kind({ type: 'integer', minimum: 0 }, (given) => notNegative(given))
export const integer = kind({ type: 'integer' }, integerNumber)
/** Forms and other programs send texts for it. */
export const flag = kind({ type: 'boolean' }, (given) => ![false, 0, '', '0', 'false'].includes(given as string))
export const texts = kind({ type: 'array', items: { type: 'string' } }, (given) =>
  Array.isArray(given) ? given.flatMap((item) => textIn(item) ?? []) : undefined,
)
export const ids = kind({ type: 'array', items: { type: 'integer', minimum: 1 } }, (given) =>
  Array.isArray(given) ? given.flatMap((item) => positiveNumber(item) ?? []) : undefined,
)

/** A file that is sent along. */
export const file = kind({ type: 'string', format: 'binary' }, (given) => (isFileContent(given) ? given : undefined))

/** A list whose items the store reads by itself. Anything else in its place counts as empty. */
export const items = <Item>(item?: SchemaOf<Item>, notes: Schema = {}): Field<Item[]> => ({
  schema: { type: 'array', items: item ?? { type: 'object' }, ...notes },
  required: true,
  read: (given) => (Array.isArray(given) ? given.filter(isRecord) : []) as Item[],
})

/** A record whose fields the store reads by itself. */
export const record = <Value extends object = Fields>(schema?: SchemaOf<Value>): Field<Value> => ({
  schema: { type: 'object', ...schema },
  required: false,
  read: (given) => recordOf(given) as Value,
})

/** One without which the operation refuses in a way of its own. */
export const needed = <Value>(field: Field<Value>): Field<Value> => ({ ...field, required: true })

export const WAS: Schema = {
  type: 'object',
  description:
    'What stood there before, by the same names: where something else stands by now, 409 tells it as `stored`',
}
/** What stood there before, for `requireSeen`. `names` says by which names, where these are not those of the change. */
export const was = <Value extends object>(names?: string) => ({
  ...record<Partial<Value>>(),
  schema: names ? { ...WAS, description: `${WAS.description}. ${names}` } : WAS,
})
