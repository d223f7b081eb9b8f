import type { FinalsState } from '../../engine/finals/bracket'
import { arrowsParams } from '../../engine/finals/match'
import type { Translator } from '../../i18n/i18n'

/** Ianseo's codes of results that do not count, as the sport writes them. */
const IRM_NAMES: Record<number, string> = { 5: 'DNF', 7: 'DNF', 10: 'DNS', 15: 'DSQ', 20: 'DQB' }
export const irmName = (code: number) => IRM_NAMES[code] ?? 'IRM'

/** "Set system: 5 ends of 3 arrows". */
export function formatText(event: FinalsState['event'], phase: number, { t }: Translator): string {
  const { ends, arrows, winAt } = arrowsParams(event, phase)
  return winAt
    ? t('finals.format.sets', { ends, arrows }, 'Set system: {ends} ends of {arrows} arrows')
    : t('finals.format.total', { ends, arrows }, 'Total score: {ends} ends of {arrows} arrows')
}
