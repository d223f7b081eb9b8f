/*
 * Puts a match format into translated words, and says what still keeps a result from being
 * entered. In both, a winAt above zero picks the wording for set points and zero the wording for
 * total scores.
 */
import type { FinalsState } from '../../engine/finals/bracket'
import { arrowsParams, type MatchFormat } from '../../engine/finals/match'
import type { ResultLack } from '../../engine/finals/match-result'
import type { Translator } from '../../i18n/i18n'

/** What a result needs before it can be entered. */
export function lackText(lack: ResultLack, { winAt }: Pick<MatchFormat, 'winAt'>, { t }: Translator): string {
  if (lack === 'score') return t('finals.scoring.missing', 'Type both scores.')
  if (lack === 'shootOff') return t('finals.scoring.level', 'The scores are level: say who won the shoot-off.')
  // Here the scores themselves cannot be right. With winAt 6 the text says that six set points
  // win; with 0 it speaks of too high a total. The hint about retiring follows either.
  const text = winAt
    ? t('finals.scoring.impossible', { n: winAt }, 'No match ends like that: {n} set points win it.')
    : t('finals.scoring.tooMuch', 'That is more than the arrows of a match can give.')
  return `${text} ${t('finals.scoring.endedEarly', 'Did somebody retire? Then open the match itself, and choose the status there.')}`
}

/** "Set system: 5 ends of 3 arrows". */
export function formatText(event: FinalsState['event'], phase: number, { t }: Translator): string {
  const { ends, arrows, winAt } = arrowsParams(event, phase)
  return winAt
    ? t('finals.format.sets', { ends, arrows }, 'Set system: {ends} ends of {arrows} arrows')
    : t('finals.format.total', { ends, arrows }, 'Total score: {ends} ends of {arrows} arrows')
}
