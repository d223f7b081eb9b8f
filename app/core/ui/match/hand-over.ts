/*
 * Guards the entry of a result that would change who stands in later matches that have been shot
 * already. The engine works out those matches from the bracket and the new entry. Without any, the
 * answer is yes at once; otherwise a dialog lists each with its round and who leaves and comes,
 * and the user's answer decides. Brackets and entrants come through functions, so each call sees
 * them as they are at that time.
 */
import { type FinalsState, phaseOf } from '../../engine/finals/bracket'
import { displayName } from '../../engine/finals/entrant-names'
import type { BracketEntrant } from '../../engine/finals/entrants'
import type { MatchEntry } from '../../engine/finals/match-entry'
import { namedRound, phaseName } from '../../engine/finals/round-names'
import { type HandedOver, handedOver } from '../../engine/finals/shown-brackets'
import type { Translator } from '../../i18n/i18n'
import { openConfirmDialog } from '../modal/dialogs'

/** Brackets as a screen shows them. */
export interface Brackets {
  i18n: Translator
  /** By code, with what is on its way to the store already in them. */
  brackets(): ReadonlyMap<string, FinalsState>
  entrant(id: number): BracketEntrant | undefined
}

/**
 * The code must be one of the brackets on the screen, since a missing one throws here.
 */
export const roundOf = ({ brackets, i18n }: Brackets, code: string, matchNo: number) =>
  phaseName(namedRound(brackets().get(code)!.event, phaseOf(matchNo)), i18n.t)

/** Says whose arrows others would take over if this were entered, and asks whether that is meant. */
export async function mayHandOver(
  screen: Brackets,
  code: string,
  matchNo: number,
  entry: MatchEntry,
): Promise<boolean> {
  const { i18n } = screen
  const { t } = i18n
  // Reckoned with entries that are still on their way to the store, so a result saved a moment ago
  // counts too.
  const later = handedOver(screen.brackets().get(code)!, matchNo, entry)
  if (!later.length) return true
  const describeOne = ({ code, matchNo, leaves, comes }: HandedOver) => {
    const [from, to] = [leaves, comes].map((id) => displayName(screen.entrant(id)))
    const round = roundOf(screen, code, matchNo)
    // An empty name means that nobody takes the place yet, so the text has no arrow to a
    // successor.
    return to
      ? t('finals.handOver.one', { round, from, to }, '{round}: {from} → {to}')
      : t('finals.handOver.nobody', { round, from }, '{round}: {from} leaves')
  }
  return openConfirmDialog({
    i18n,
    title: t('finals.handOver.title', 'Hand over later matches?'),
    message: `${t('finals.handOver.text', 'These matches have been shot already. They keep their arrows, and go to whoever comes on now. If the other archer has really shot them, clear them first.')} ${later.map(describeOne).join(' · ')}`,
    confirmLabel: t('common.save', 'Save'),
    danger: true,
  })
}
