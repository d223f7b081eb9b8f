/*
 * Renders one match of a bracket as a button with its two sides, plus the prize, the pencil and
 * the live or unsaved mark around it. The status from matchStatus decides most of it: whether the
 * button opens, whether scores show and which mark appears. The drafts are consulted only to see
 * whether something typed for this match is still unsaved. Nothing is handled here; the button
 * carries the match number and event code as data attributes.
 */
import medalIcon from 'lucide-static/icons/medal.svg?raw'
import enterIcon from 'lucide-static/icons/pencil.svg?raw'
import { type FinalsState, type Match, type MatchRow, phaseOf, WON_SHOOT_OFF } from '../../core/engine/finals/bracket'
import { matchStatus } from '../../core/engine/finals/bracket-rounds'
import { displayName, originOf, shortName, shortParts } from '../../core/engine/finals/entrant-names'
import { heldBack } from '../../core/engine/finals/progression'
import { namedRound, prizeOf } from '../../core/engine/finals/round-names'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { irmName } from '../../core/ui/match/entered-text'
import { scoreOf } from '../../core/ui/match/match-draft'
import { keptMatch, type MatchDrafts } from '../../core/ui/match/match-drafts'
import type { FinalsViewModel } from './finals.vm'

/**
 * A side with an IRM type shows that name in place of any score. Otherwise a star marks the winner
 * of a shoot-off, so a score of 5 becomes "5*".
 */
function scoreText(state: FinalsState, side: MatchRow): string {
  if (side.FinIrmType) return irmName(side.FinIrmType)
  return `${scoreOf(state, side)}${side.FinTie === WON_SHOOT_OFF ? '*' : ''}`
}

/** What all matches of a screen share. */
interface Shared {
  /** The names that are cut at their beginning, where they are cut. */
  alike: ReadonlySet<string>
  /**
   * Read only to tell whether the match has an unsaved entry.
   */
  drafts: MatchDrafts
}

/** A match of a bracket, which opens to be scored. */
export function renderMatch(vm: FinalsViewModel, state: FinalsState, match: Match, { alike, drafts }: Shared): Html {
  const { i18n } = vm
  const { t } = i18n
  const status = matchStatus(match)
  const isScored = status === 'live' || status === 'done'
  // Either side would do for finding the round, as both belong to the same match; the first is
  // used.
  const prize = prizeOf(namedRound(state.event, phaseOf(match[0].FinMatchNo)), t)

  function renderSide(side: MatchRow): Html {
    const entrant = vm.entrant(side.FinAthlete)
    if (!entrant) {
      // An empty side may be waiting for somebody who is held back in an earlier match. Then the
      // name of that entrant is shown with a hint on how to send the winner on; without one the
      // side is "to be decided". A bye overrides both texts, though the hint still depends on the
      // name alone.
      const held = heldBack(state, side.FinMatchNo)
      const name = held && shortName(vm.entrant(held.FinAthlete))
      const text = name ? t('finals.waitsFor', { name }, 'waits for {name}') : t('finals.tbd', 'to be decided')
      const help =
        name &&
        t('finals.waitsForHelp', { name }, 'Open the last match of {name} and press “Save” to send the winner on.')
      return html`<span class="finals-side is-open" ${help && html`title="${help}"`}><small></small><span>${status === 'bye' ? t('finals.bye', 'bye') : text}</span></span>`
    }
    const { rank, withdrawn } = entrant
    // The filter drops an empty origin and the false of an archer who has not withdrawn, so no
    // stray dash is left between the parts.
    const title = [displayName(entrant), originOf(entrant), withdrawn && t('finals.withdrawn', 'withdrawn')]
      .filter(Boolean)
      .join(' — ')
    // The name comes in two parts so that the end stays in a span of its own when the beginning is
    // cut. Whether it is cut there is looked up by the whole short name, so the set must hold
    // names as shortName writes them.
    const [name, end] = shortParts(entrant)
    return html`
      <span class="finals-side ${side.FinWinLose === 1 && 'is-winner'}${withdrawn && ' is-withdrawn'}" title="${title}">
        <small>${rank || ''}</small><span class="finals-name ${alike.has(shortName(entrant)) && 'is-cut-at-start'}"><span><bdi>${name}</bdi></span>${end && html`<span>${end}</span>`}</span>${isScored && html`<b>${scoreText(state, side)}</b>`}
      </span>`
  }

  // An unsaved entry takes precedence over "In progress" in the mark at the bottom, so a live
  // match with typed scores shows only the former.
  const isTyped = keptMatch(drafts, state, match) !== undefined
  // Matches that are live, done or ready can be opened. With any other status the button is
  // disabled and has no hidden "Score a vs b" text.
  const isOpening = isScored || status === 'ready'
  const [a, b] = match.map(({ FinAthlete }) => displayName(vm.entrant(FinAthlete)))
  return html`
    ${prize && html`<span class="finals-match__prize">${prize.medal && html`<span class="finals-medal is-${prize.medal}">${icon(medalIcon)}</span>`}${prize.text}</span>`}
    <button class="finals-match is-${status}" type="button" data-match="${match[0].FinMatchNo}" data-bracket="${state.event.EvCode}"
      ${!isOpening && html`disabled`}>
      ${isOpening && html`<span class="mw-visually-hidden">${t('finals.scoreMatch', { a, b }, 'Score {a} vs {b}')}</span>`}
      ${match.map(renderSide)}
      ${status === 'ready' && vm.mayEnterMatches() && html`<span class="mw-visually-hidden">${t('finals.enterScore', 'Enter score')}</span>`}
    </button>
    ${status === 'ready' && vm.mayEnterMatches() && html`<span class="finals-match__enter">${icon(enterIcon)}</span>`}
    ${
      isTyped
        ? html`<span class="finals-match__live is-typed">${t('scores.unsaved', 'not saved yet')}</span>`
        : status === 'live' && html`<span class="finals-match__live">${t('finals.live', 'In progress')}</span>`
    }`
}
