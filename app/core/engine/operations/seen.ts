import { codedError } from '../../errors'
import { type Fields, isGroup, recordOf } from '../../records'

/** New values, and in `was` those that stood there before, by the same names. */
export type Change<Values extends object> = Values & { was?: Partial<Values> }

/** Forms and databases write the same value as a text or a number, and nothing in several ways. */
const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value ?? '') : String(value ?? ''))
const isSame = (one: unknown, other: unknown) => textOf(one ?? '') === textOf(other ?? '')

/** Of the fields in `was`, those where by now something else stands that is not the new value either. */
function changedMeanwhile(stored: Fields, given: Fields, was: Fields): Fields {
  const changed = Object.entries(was).flatMap(([name, before]) => {
    const [now, next] = [stored[name], given[name]]
    if (!isGroup(before)) return before === undefined || isSame(now, before) || isSame(now, next) ? [] : [[name, now]]
    const within = changedMeanwhile(recordOf(now), recordOf(next), before)
    return Object.keys(within).length ? [[name, within]] : []
  })
  return Object.fromEntries(changed)
}

/**
 * Refuses to overwrite what whoever sends the change has not seen. Call it in the transaction that writes. A change
 * that is stored already passes, since it comes again when its answer was lost.
 */
export function requireSeen<Values extends object>(
  stored: object,
  { was, ...given }: Change<Values>,
  code = 'CHANGED_MEANWHILE',
) {
  const changed = changedMeanwhile(stored as Fields, given, recordOf(was))
  if (Object.keys(changed).length) throw codedError(code, `errors.${code}`, { status: 409, stored: changed })
}
