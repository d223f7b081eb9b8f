import type { Fields } from '../../records'
import { ACL_READ_ONLY, ACL_READ_WRITE, type AccessLevel } from '../access/access-rules'
import type { Area } from '../access/areas'
import type { Field } from './fields'

/** Whom an operation lets in besides the owner of the installation. */
export type Right =
  /** Whoever may read that part of the application, or write there: on each competition that the operation concerns. */
  | Area
  /** Whoever is signed in. */
  | 'signedIn'
  /** Everybody who reaches the server: what it is checks by itself who asks. */
  | 'anybody'
  /** Everybody who reaches the server, even by a phone that is no longer paired. */
  | 'everybody'
  /** The owner of the server's own installation, since all installations on it are concerned. */
  | 'server'
  /** The owner of the server's own installation, and on the first run whoever sets it up. */
  | 'setUp'

export type Whereabouts = 'here' | 'later' | 'web'

/** What is sent along: each field by its name, or one value in place of them all. */
export type Taken = Field | Readonly<Record<string, Field>>

type Read<Takes> = { [Name in keyof Takes]: Takes[Name] extends Field<infer Value> ? Value : never }

/** The names of what is sent along; any, where that is one value or not known. */
type NameIn<Takes> = Takes extends Field ? string : keyof Takes & string
type Input<Takes> = string extends NameIn<Takes> ? Fields : Partial<Read<Takes>>
/** As a method, it may also be called for an operation among others, with any fields. */
type ByInput<Takes, Answer> = { decide(input: Input<Takes>): Answer }['decide']

interface Declaration<Takes extends Taken> {
  /** One line for the published description, as all that follows for people who write other programs. */
  summary: string
  description?: string
  /** A shared answer of the published description, where it says more than that all went well. */
  answer?: string

  /** Without one, the operation is the owner's alone. */
  right?: Right
  /** The level that the right takes, where it is not that of the method. */
  level?: AccessLevel
  /** Whoever is permitted to do this on the competition needs no right to write there. */
  action?: string
  /** Every screen about a competition reads it: whoever may open any of them may do so, whatever the right says. */
  everyScreen?: true
  /**
   * Whoever has roles must be permitted to do this on the competition, and needs no right to write there; whose rules
   * were written by hand needs just that.
   */
  needs?: string
  /** The bits that must not be locked, as far as the input decides about them. */
  locks?: number | ByInput<Takes, number>

  /**
   * A field that was once taken stays: linked computers wait with what they fill in for a web that takes it. One of which
   * nothing is stored belongs into `NOT_STORED` (`engine/linked/overlooked.ts`), or it would hold them up for nothing.
   */
  takes?: Takes
  /** What a path without a real id is answered, where that is more than which one is invalid. */
  refusal?: string
  /** Where a write finds its fields in the address. */
  from?: 'query'
  /** Other programs say in the address of a write which competition they mean, whatever they send. */
  namedInAddress?: true
  /**
   * The fields that name, together with the path, the one thing that it changes; none where the path says it all. A
   * field that holds values by their names names these. Of
   * several saves of that thing that have not been sent yet, only the last one goes out. A POST without them makes
   * something new: when nobody answered, it is not sent again by itself.
   */
  keys?: readonly NameIn<Takes>[]
  /** Fields of which the later one sent replaces the others: changes with different ones go out one after the other. */
  apart?: readonly NameIn<Takes>[]
  /**
   * Fields of the items in a list, each of which tells what those before it do, such as arrows and the result of a match.
   * A change without the last of them takes the place of none that has it.
   */
  telling?: readonly string[]
  /**
   * What a field is about, where all else of a change still holds once somebody has decided otherwise about that; nothing
   * for what is about the whole. Without it, a change stands or falls as one.
   */
  partOf?: (field: string) => string | undefined
  /** A save that waits also stands in the browser's storage, where no secrets and no more of people than a name belong. */
  kept?: true
  /**
   * A linked computer makes each write to a competition of the web there, too, and reads what it has itself. In place of
   * that, this concerns the computer alone (`here`), or only the web can do it (`web`), or nobody waits for the web, which
   * gets it with what follows (`later`); a function decides by the input.
   */
  linked?: Whereabouts | ByInput<Takes, Whereabouts | undefined>
  /** The store may have nothing to answer. */
  optional?: true
  /** How much it takes where pictures, files or imports can need more than what a competition's lists come to. */
  megabytes?: number
  /** Much is read, and the same for everybody: those who ask at once share it. */
  shared?: true
  /** The store answers a file, or none. */
  file?: true
  /** It works on accounts, which the server's offline store lacks. */
  accounts?: true
  /** Further methods and paths by which others know it. */
  aliases?: readonly `${Method} /${string}`[]
  /** Begins the labels under which the server logs it at debug level. */
  log?: string
}

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** Something that screens and other programs can ask of the system. `Args` are those of the function that answers. */
export interface Operation<Args extends readonly unknown[] = readonly unknown[], Takes extends Taken = Taken>
  extends Declaration<Takes> {
  method: Method
  /** `#name` stands for a whole number and `:name` for any other text up to the next slash. */
  path: string
  /** Tells types alone. */
  args?: Args
}

type Part<Text> = Text extends `#${string}` ? [number] : Text extends `:${string}` ? [string] : []
type InPath<Path> = Path extends `${infer Head}/${infer Tail}` ? [...Part<Head>, ...InPath<Tail>] : Part<Path>
type Sent<Takes> = Takes extends Field<infer Value> ? [Value] : keyof Takes extends never ? [] : [Read<Takes>]

const operation =
  (method: Method) =>
  // biome-ignore lint/complexity/noBannedTypes: the type of an operation that takes nothing
  <const Path extends string, Takes extends Taken = {}>(
    path: Path,
    declaration: Declaration<Takes>,
  ): Operation<[...InPath<Path>, ...Sent<Takes>], Takes> => ({ ...declaration, method, path })

// The function that answers gets the numbers and names of the path in their order, and behind them what is sent along.

export const get = operation('GET')
export const post = operation('POST')
export const put = operation('PUT')
export const patch = operation('PATCH')
export const del = operation('DELETE')

type ArgsOf<Api, Name extends keyof Api> = Api[Name] extends (...args: infer Args) => unknown ? Args : never

type Last<List extends readonly unknown[]> = Required<List> extends readonly [...unknown[], infer Item] ? Item : never
type NamesIn<Value> = Value extends readonly unknown[] ? never : Value extends object ? keyof Value : never

/** Every field that the function takes by name has to be declared: it would never get another one. */
type Complete<Args extends readonly unknown[], Declared> = Declared extends { takes?: infer Takes }
  ? Takes extends Field
    ? unknown
    : { takes?: Record<NamesIn<Last<Args>>, Field> }
  : unknown

/** The operations of an API, each under the name of the function that answers it. */
export const operationsOf =
  <Api>() =>
  <Declared extends { [Name in keyof Api]?: Operation<ArgsOf<Api, Name>> }>(
    operations: Declared &
      Record<Exclude<keyof Declared, keyof Api>, never> & {
        [Name in keyof Declared & keyof Api]: Complete<ArgsOf<Api, Name>, Declared[Name]>
      },
  ) =>
    operations as { [Name in keyof Declared & keyof Api]: Operation & { answers?: Api[Name] } }

/** Operations that only the web can do in a competition that a linked computer has taken from it. */
export const onTheWebAlone = <Operations extends Record<string, Operation>>(operations: Operations) =>
  Object.fromEntries(
    Object.entries(operations).map(([name, operation]) => [name, { ...operation, linked: 'web' }]),
  ) as Operations

/** The functions behind operations. */
export type ApiOf<Operations> = {
  [Name in keyof Operations]: Operations[Name] extends { answers?: infer Answers } ? Exclude<Answers, undefined> : never
}

export const levelOf = ({ level, method }: Pick<Operation, 'level' | 'method'>): AccessLevel =>
  level ?? (method === 'GET' ? ACL_READ_ONLY : ACL_READ_WRITE)

export const locksOf = ({ locks = 0 }: Operation, input: Fields): number =>
  typeof locks === 'number' ? locks : locks(input)
