/**
 * Names the kinds of group once, as values and type.
 */
export const GROUP_TYPES = ['individual', 'team', 'mixed_team'] as const
export type GroupType = (typeof GROUP_TYPES)[number]
