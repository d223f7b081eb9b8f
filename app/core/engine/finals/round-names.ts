import type { Translate } from '../../i18n/i18n'

/** What people call the round played on a phase of `Grids`: "1/8 finals". */
export function roundName(phase: number, t: Translate): string {
  if (phase === 0) return t('finals.round.gold', 'Gold medal match')
  if (phase === 1) return t('finals.round.bronze', 'Bronze medal match')
  if (phase === 2) return t('finals.round.semi', 'Semi-finals')
  if (phase === 4) return t('finals.round.quarter', 'Quarter-finals')
  return t('finals.round.nth', { n: phase }, '1/{n} finals')
}
