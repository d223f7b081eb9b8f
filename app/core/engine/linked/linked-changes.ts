import type { Database } from '../../db/database'
import type { Api } from '../operations/domains'
import type { Call } from './journal'

type Last<List extends readonly unknown[]> = Required<List> extends readonly [...unknown[], infer Item] ? Item : never
type Seen<Sent> = Sent extends { was?: infer Was } ? NonNullable<Was> : never

/** A change in two parts, either of which may be nothing. */
export interface Divided<Sent> {
  known?: Sent
  overlooked?: Sent
}

/**
 * What a change comes to may depend on what stands there, and the web may hold something else by then: it goes there with
 * what it came to here. A score that is corrected on the web would seed a bracket otherwise that is shot already.
 */
interface LinkedChange<Args extends readonly unknown[]> {
  /** What stood there before, unless the screen has said so: the web refuses where somebody has decided otherwise. */
  was?(db: Database, ...args: Args): Promise<Seen<Last<Args>>>
  /** What it would choose by itself, such as a number or the time. */
  chosen?(db: Database, ...args: Args): Promise<Partial<Last<Args>>>
  /** What has come of it, read once it is made here. */
  outcome?(db: Database, ...args: Args): Promise<Partial<Last<Args>>>
  /** The change that brings about the same on the web, where it is another one. */
  instead?(db: Database, ...args: Args): Promise<Call>
  /** What it settles besides, where the same could have been typed another way. */
  settles?(...args: Args): Call
  /**
   * For what notes facts, each of which says something by itself: parts it into what an older web knows and what that
   * would overlook. The latter waits for an update and holds up nothing, since nothing there can build on it.
   */
  divided?(sent: Last<Args>, isKnown: (sent: Last<Args>) => boolean): Divided<Last<Args>>
  /** It may come to something else on the web nevertheless. */
  isOpenEnded?: true
}

type ChangeOf<Work> = Work extends (...args: infer Args) => unknown ? LinkedChange<Args> : never

/** What a linked computer has to know of the changes of a domain, by the names of their operations. */
export type LinkedChanges<Domain extends keyof Api> = {
  readonly [Name in keyof Api[Domain]]?: ChangeOf<Api[Domain][Name]>
}

type NamesIn<Work> = Work extends (...args: never) => Promise<infer Answer>
  ? Answer extends unknown
    ? keyof Answer
    : never
  : never
type Checked<Own, Known> =
  string extends NamesIn<Own>
    ? unknown
    : [Exclude<NamesIn<Own>, NamesIn<Known>>] extends [never]
      ? unknown
      : 'It answers a name that its operation does not take'

/** Changes that answer no name beside those of their operations: what stands there would get lost. */
export type Exact<Changes> = {
  [Domain in keyof Changes & keyof Api]: {
    [Name in keyof Changes[Domain] & keyof Api[Domain]]: {
      [Part in keyof Changes[Domain][Name] & keyof LinkedChange<never>]: Checked<
        Changes[Domain][Name][Part],
        ChangeOf<Api[Domain][Name]>[Part]
      >
    }
  }
}
