import type { Api } from '../engine/operations/domains'

export type Args = readonly unknown[]

/** A call of a declared operation that is not stored yet, as plain data. */
export interface Save<Given extends Args = Args> {
  id: string
  domain: keyof Api
  name: string
  args: Given
  /** What it is about, in the words of its screen. */
  label: string
  /** The login of who made the change: nobody else sends it. Empty while sign-in is off. */
  user: string
  /** Where its ids mean what they meant when it was made. */
  database?: string
  /** One that is stored is no longer in the list: whoever has drawn it knows by this what became of it. */
  state: 'waiting' | 'sending' | 'refused' | 'stored'
  /** Why it did not get through when it was last sent. */
  error?: unknown
  /** The store may hold it already. */
  wasSent?: boolean
}
