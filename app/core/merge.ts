import { areAlike, isRecord } from './records'

/**
 * What somebody has typed over `seen`, on what is stored by now: what he left as it was stays as others have stored it.
 * `onConflict` hears of what both have changed; where it does not throw, what was typed holds.
 */
export function mergeChanges<Value>(seen: Value, typed: Value, stored: Value, onConflict = () => {}): Value {
  if (areAlike(typed, seen)) return stored
  if (areAlike(stored, seen) || areAlike(stored, typed)) return typed
  if (!isRecord(seen) || !isRecord(typed) || !isRecord(stored)) {
    onConflict()
    return typed
  }
  const added = Object.entries(stored).filter(([name]) => !(name in seen) && !(name in typed))
  const changed = Object.entries(typed).map(([name, value]) => [
    name,
    mergeChanges(seen[name], value, stored[name], onConflict),
  ])
  const merged = [...changed, ...added]
  return (Array.isArray(typed) ? merged.map(([, value]) => value) : Object.fromEntries(merged)) as Value
}
