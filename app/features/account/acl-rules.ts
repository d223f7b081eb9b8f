import {
  ACL_NO_ACCESS,
  type AccessLevel,
  type FeatureRule,
  readFeatureRules,
  type ScopedRule,
} from '../../core/engine/access/access-rules'

type Part = Pick<FeatureRule, 'feature' | 'subFeature'>

const isOn =
  ({ feature, subFeature }: Part) =>
  (rule: FeatureRule) =>
    rule.feature === feature && rule.subFeature === subFeature

/** The level that a rule itself gives on one part of a feature. */
export const levelOn = ({ featureRules }: ScopedRule, part: Part): AccessLevel =>
  featureRules.find(isOn(part))?.level ?? ACL_NO_ACCESS

/** The rule with another level there. What Ianseo alone knows, and no list offers, stays as it is. */
export function withLevel(rule: ScopedRule, part: Part, level: AccessLevel): ScopedRule {
  const others = rule.featureRules.filter((other) => !isOn(part)(other))
  const { feature, subFeature } = part
  return { ...rule, featureRules: level ? [...others, { feature, subFeature, level }] : others }
}

export const NEW_RULE: ScopedRule = { pattern: '*', featureRules: [] }

/** What a suggested profile puts in the place of all rules. The competitions that a single one was written for stay. */
export function rulesOfProfile(
  { pattern, features }: { pattern: string; features: string },
  [rule, ...others]: readonly ScopedRule[],
): ScopedRule[] {
  const kept = rule && !others.length ? rule.pattern : pattern || '*'
  return [{ pattern: kept, featureRules: readFeatureRules(features) }]
}
