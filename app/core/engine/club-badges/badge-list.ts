/** Whether a club has a badge in a competition. */
export interface ClubBadge {
  clubCode: string
  iocCode: string
  hasBadge: boolean
  hasJpg: boolean
  hasSvg: boolean
  /** Another badge has another time. */
  enteredAt: string
}

export interface ClubBadgeList<Badge extends ClubBadge = ClubBadge> {
  items: Badge[]
  byClub: Record<string, Badge>
}

export const badgeList = <Badge extends ClubBadge>(items: Badge[]): ClubBadgeList<Badge> => ({
  items,
  byClub: Object.fromEntries(items.map((badge) => [badge.clubCode, badge])),
})
