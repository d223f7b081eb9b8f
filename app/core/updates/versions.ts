const partsOf = (version: unknown) =>
  String(version ?? '')
    .split(/[-+]/, 1)[0]!
    .split('.')
    .map((part) => Number.parseInt(part, 10) || 0)

/** Negative, zero or positive, as for sorting. What follows a hyphen or a plus counts for nothing. */
export function compareVersions(left: unknown, right: unknown): number {
  const [own, other] = [partsOf(left), partsOf(right)]
  const length = Math.max(own.length, other.length)
  const differences = Array.from({ length }, (_, at) => (own[at] ?? 0) - (other[at] ?? 0))
  return differences.find(Boolean) ?? 0
}
