import type { EventsRow } from '../../db/schema'
import type { Translate } from '../../i18n/i18n'
import { namePhase } from './phases'

/** What people call the round played on a phase of `Grids`: "1/8 finals". */
export function roundName(phase: number, t: Translate): string {
  if (phase === 0) return t('finals.round.gold', 'Gold medal match')
  if (phase === 1) return t('finals.round.bronze', 'Bronze medal match')
  if (phase === 2) return t('finals.round.semi', 'Semi-finals')
  if (phase === 4) return t('finals.round.quarter', 'Quarter-finals')
  if (phase === 8) return t('finals.round.eighth', '1/8 finals')
  return t('finals.round.nth', { n: phase }, '1/{n} finals')
}

/** What tells the name of a round, or of one of an event's last two matches. */
export interface NamedRound {
  /** Of `Grids`. */
  phase: number
  /** The number by which people call it. */
  named: number
  /** The best place that one of the last two matches gives; 0 for a round before them. */
  place: number
}

export const namedRound = (
  event: Pick<EventsRow, 'EvFinalFirstPhase' | 'EvWinnerFinalRank'>,
  phase: number,
): NamedRound => ({
  phase,
  named: namePhase(event.EvFinalFirstPhase, phase),
  place: phase > 1 ? 0 : (event.EvWinnerFinalRank || 1) + 2 * phase,
})

/** What is won in one of the last two matches: a medal, or a place. */
export function prizeOf({ phase, place }: Omit<NamedRound, 'named'>, t: Translate) {
  if (!place) return undefined
  const isForMedal = place === 1 + 2 * phase
  if (!isForMedal) return { text: t('finals.round.placeMatch', { n: place }, 'Match for place {n}') }
  return { text: roundName(phase, t), medal: phase ? 'bronze' : 'gold' }
}

/** What a match is called by its round, or by what is won in it. */
export const phaseName = (round: NamedRound, t: Translate) => prizeOf(round, t)?.text ?? roundName(round.named, t)
