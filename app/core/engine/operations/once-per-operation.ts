import type { Operation } from './declare'

/** A value that follows from how an operation is declared: computed when it is first asked for, and kept. */
export function oncePerOperation<T>(compute: (operation: Operation) => T) {
  const known = new WeakMap<Operation, T>()
  return (operation: Operation): T => {
    if (!known.has(operation)) known.set(operation, compute(operation))
    return known.get(operation) as T
  }
}
