import { folded } from '../../db/folded'

/** Codes are the same whatever their case, as they are for MariaDB. */
export const isSameCode = (one: unknown, other: unknown) => folded(String(one)) === folded(String(other))

/** The codes in a list as people type it. */
export const codesIn = (list: unknown): string[] => [
  ...new Set(
    String(list ?? '')
      .split(/[\s,;+|]+/)
      .filter(Boolean),
  ),
]

/** Codes in their order, as one text. */
export const listOf = (codes: Iterable<string>) => [...new Set(codes)].filter(Boolean).sort().join()
