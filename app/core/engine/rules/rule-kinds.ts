/** The kinds of items that make up a competition's rules. */
export const RULE_KINDS = [
  ...(['tournament-type', 'division', 'class', 'sub-class', 'distance', 'target-face'] as const),
  ...(['individual-event', 'team-event'] as const),
] as const
export type RuleKind = (typeof RULE_KINDS)[number]
