import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { fewNames } from '../../core/engine/names'
import { ROUND_ROBIN } from '../../core/engine/round-robin/round-robin'
import type { Translator } from '../../core/i18n/i18n'

/** What whoever draws an event has to know first: where its ranking comes from, and who is still missing in it. */
export function drawNotes({ event, unfinished }: BracketDetail, { t }: Translator): string[] {
  return [
    event.EvElimType === ROUND_ROBIN &&
      t(
        'finals.fromQualification',
        'This event is shot in pools, but the bracket is drawn from the ranking of the qualification, not from theirs.',
      ),
    unfinished.length > 0 &&
      t(
        'finals.unfinished',
        { n: unfinished.length, names: fewNames(unfinished) },
        'Not everybody has finished the qualification. Scores are missing for {n}: {names}.',
      ),
  ].filter((text) => text !== false)
}
