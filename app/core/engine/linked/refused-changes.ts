import { isCoded, messageOf } from '../../errors'
import { DATABASE_REPLACED } from '../../http/opened-database'
import { type Fields, recordOf } from '../../records'
import type { SessionField } from '../field/board'
import type { Call, JournalEntry } from './journal'
import type { Subject } from './subject'

export type Choice = 'web' | 'local'

/** Why the web has refused a change. */
export interface Refusal {
  code: string
  message: string
  status?: number
  reason?: string
  /** What stands there instead. */
  stored?: Fields
  /** Who stands where, for a change of places. */
  field?: SessionField
  /** Its ids mean others on the web by now: it can only be typed anew. */
  isOutdated?: boolean
}

export function refusalOf(error: unknown): Refusal {
  const { code = 'ERROR', status, reason, stored, field } = recordOf(error) as Partial<Refusal>
  return {
    code,
    message: messageOf(error),
    status,
    reason,
    stored,
    field,
    isOutdated: isCoded(error, DATABASE_REPLACED),
  }
}

/** How the subject of a change stood on the web when that was read last. */
export interface Seen {
  web: Pick<Subject, 'who' | 'values'> & {
    /** When it was stored, by this computer's clock; nothing where that cannot be told. */
    at?: string
    /** Who would take over later matches that were shot there, and from whom. */
    later?: readonly string[]
  }
  /** The entry of an archer whom the web has deleted. */
  gone?: number
  /** Under which one he was registered there anew. */
  anew?: number
  /** Why the web would refuse the change by now. */
  refusal: Refusal
  /** Whether it would take it. */
  isFree: boolean
}

/** A change that the web has refused, until somebody decides what is to become of it. */
export interface RefusedChange extends Call, Partial<Omit<Seen, 'refusal'>> {
  /** Its number in the journal, as a text. */
  key: string
  user: string
  createdAt: string
  created: JournalEntry['created']
  refusal: Refusal
  /** When this computer began to send what had waited with it. */
  sentFrom?: string
  /** How its subject stood here then. */
  here: Subject
  choice: Choice | null
}
