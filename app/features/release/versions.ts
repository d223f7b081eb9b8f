type Version = [major: number, minor: number, patch: number]

/** Three whole numbers; nothing for any other text. */
function parseVersion(version: string): Version | undefined {
  const numbers = /^\s*(\d+)\.(\d+)\.(\d+)\s*$/.exec(version)?.slice(1).map(Number)
  return numbers && (numbers as Version)
}

/** Null where one of them is no version; else positive when the left one is higher. */
export function compareSemanticVersions(left: string, right: string): number | null {
  const [own, other] = [parseVersion(left), parseVersion(right)]
  if (!own || !other) return null
  return own.map((part, at) => part - other[at]!).find(Boolean) ?? 0
}

export function incrementPatchVersion(version: string): string {
  const [major, minor, patch] = parseVersion(version) ?? [0, 0, 0]
  return `${major}.${minor}.${patch + 1}`
}

/** The higher of two, of which one that is no version loses. */
export function highestSemver(a: string, b: string): string {
  const [isA, isB] = [a, b].map((version) => parseVersion(version) !== undefined)
  if (!isA || !isB) return isA ? a : isB ? b : ''
  return compareSemanticVersions(a, b)! >= 0 ? a : b
}
