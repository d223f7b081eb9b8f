/** Ianseo's levels of access to a feature. */
export const ACL_NO_ACCESS = 0
export const ACL_READ_ONLY = 1
export const ACL_READ_WRITE = 2
export type AccessLevel = typeof ACL_NO_ACCESS | typeof ACL_READ_ONLY | typeof ACL_READ_WRITE

/** Ianseo's numbers of the features that rules are written for. */
export const ACL_COMPETITION = 1
export const ACL_PARTICIPANTS = 3
export const ACL_QUALIFICATION = 5
export const ACL_OUTPUT = 11
export const ACL_ISK_SERVER = 13
export const ACL_MODULES = 14
export const ACL_API = 15

export interface FeatureRule {
  feature: number
  /** Empty for the whole feature. */
  subFeature: string
  level: AccessLevel
}

/** The rules of an account for the competitions whose code fits the pattern. */
export interface ScopedRule {
  pattern: string
  featureRules: readonly FeatureRule[]
}

export interface StoredRule extends ScopedRule {
  /** The feature rules as their table holds them. */
  features: string
}

/** The nearest level to a number that somebody gave. */
export const clampLevel = (level: unknown) => Math.min(Math.max(Math.trunc(Number(level)) || 0, 0), 2) as AccessLevel

/** Reads `feature|subFeature|level` items joined by `#`, the form in which Ianseo stores them. */
export function readFeatureRules(text: string): FeatureRule[] {
  const items = text.split('#').map((item) => item.trim().split('|'))
  return items
    .filter((item) => item.length >= 3)
    .map(([feature, subFeature = '', level]) => ({
      feature: Number.parseInt(feature!, 10) || 0,
      subFeature: subFeature.trim(),
      level: clampLevel(level),
    }))
}

/** The stored form of the rules; those that name no feature are left out. */
export function writeFeatureRules(rules: readonly FeatureRule[]): string {
  const items = rules
    .filter(({ feature, subFeature }) => feature > 0 && !/[|#]/.test(subFeature))
    .map(({ feature, subFeature, level }) => `${feature}|${subFeature}|${level}`)
  return [...new Set(items)].join('#')
}

/** Whether rules stored under the pattern count for a competition's code. */
export function matchesPattern(pattern: string, code: string): boolean {
  const [wanted, asked] = [pattern.trim().toLowerCase(), code.trim().toLowerCase()]
  if (!wanted) return true
  return /[*%]$/.test(wanted) ? asked.startsWith(wanted.slice(0, -1)) : asked === wanted
}

/** Whether rules give somebody anything, on the competition of that code or on any. */
export const grantsAny = (rules: readonly ScopedRule[], code?: string) =>
  rules
    .filter(({ pattern }) => code === undefined || matchesPattern(pattern, code))
    .some(({ featureRules }) => featureRules.some(({ level }) => level > ACL_NO_ACCESS))

/**
 * The highest level on a part of a feature. With a competition's code only the rules for that competition count; the
 * empty code stands for none in particular and meets only the rules for all.
 */
export function levelFor(
  rules: readonly ScopedRule[],
  feature: number,
  subFeature: string,
  code?: string,
): AccessLevel {
  const levels = rules
    .filter(({ pattern }) => code === undefined || matchesPattern(pattern, code))
    .flatMap(({ featureRules }) => featureRules)
    .filter((rule) => rule.feature === feature && (!rule.subFeature || rule.subFeature === subFeature))
    .map(({ level }) => level)
  return Math.max(ACL_NO_ACCESS, ...levels) as AccessLevel
}
