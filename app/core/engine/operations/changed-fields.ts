import { areAlike, type Fields, isGroup, recordOf } from '../../records'

// What a save sends of a form: what was changed there, with what stood there.

/** Those fields that have another value than before, within groups, too. */
export const changedFields = (now: Fields, before: Fields): Fields =>
  Object.fromEntries(
    Object.entries(now).flatMap(([name, value]) => {
      const former = before[name]
      if (areAlike(value, former)) return []
      return [[name, isGroup(value) && isGroup(former) ? changedFields(value, former) : value]]
    }),
  )

/** Of what stands there, the values that a change names. */
export const fieldsNamedIn = (change: Fields, stored: Fields): Fields =>
  Object.fromEntries(
    Object.entries(change)
      .filter(([name]) => name in stored)
      .map(([name, value]) => [name, isGroup(value) ? fieldsNamedIn(value, recordOf(stored[name])) : stored[name]]),
  )
