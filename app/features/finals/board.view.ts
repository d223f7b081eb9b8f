/*
 * Draws the board of one event: chips for its rounds, the podium once there is a winner, the main
 * bracket and the brackets for lower places. It works in two steps. renderBoard gives the frame
 * with an empty list for each round, and the function from createMatches then fills those lists,
 * so it has to run after the frame is on the screen. The two meet in the data-matches attribute,
 * made of event code and phase. The chosen round lives in the place of the view model, which both
 * the chips and the hiding of rounds read.
 */
import './bracket.css'
import medalIcon from 'lucide-static/icons/medal.svg?raw'
import { groupBy } from '../../core/collections'
import type { FinalsState } from '../../core/engine/finals/bracket'
import type { BracketDetail, ClassificationBracket } from '../../core/engine/finals/bracket-detail'
import {
  type BracketRound,
  buildBracket,
  countLeft,
  currentRound,
  finalRanking,
  isOpen,
  openPlaces,
} from '../../core/engine/finals/bracket-rounds'
import { alikeWhenCut, displayName, originOf } from '../../core/engine/finals/entrant-names'
import { roundName } from '../../core/engine/finals/round-names'
import type { Translator } from '../../core/i18n/i18n'
import { find } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { createItems, setChildren } from '../../core/ui/items'
import { matchDraftsOf } from '../../core/ui/match/match-drafts'
import { openPlacesText } from './event-list.view'
import type { FinalsViewModel } from './finals.vm'
import { renderMatch } from './match-card'

/** A bracket from here on fits a laptop at a glance, so that it is always open. */
const AT_A_GLANCE = 8

/**
 * A live query: its matches property is read at each drawing and follows the width of the window.
 */
export const phone = matchMedia('(width <= 640px)')

/** Too narrow for the events beside one of them. */
export const narrow = matchMedia('(width <= 900px)')

/**
 * Phase 0 is the last round and has no name of its own. There the event decides: a bracket whose
 * winner ends below first place plays for placement, not for medals.
 */
function headingOf({ phase, named }: BracketRound, { event }: FinalsState, { t }: Translator): string {
  if (phase) return roundName(named, t)
  return event.EvWinnerFinalRank > 1
    ? t('finals.round.placement', 'Placement matches')
    : t('finals.round.medals', 'Medal matches')
}

/** The round that stands first, and on a phone alone. */
function firstRound(vm: FinalsViewModel, rounds: readonly BracketRound[]): number {
  // This object is written to, not just read: the round filled in here stays for later drawings.
  // Phase 0 counts as a choice, which is why only a missing round is replaced. With no current
  // round, the last one is taken.
  const place = vm.place()
  // Whoever reads the bracket is not moved on when a round is over.
  place.round ??= currentRound(rounds)?.phase ?? 0
  return place.round
}

/** The rounds of the event with what is left of each, which lead there. */
function renderRounds(vm: FinalsViewModel, state: FinalsState, rounds: readonly BracketRound[]): Html {
  const { t } = vm.i18n
  const first = firstRound(vm, rounds)
  // The rounds must not be empty, and the first one decides for the whole bracket.
  const isShort = rounds[0]!.phase <= AT_A_GLANCE
  // Rounds named above 4 get a short chip, so 8 reads "1/8", and the later ones their full
  // heading. A round with nothing left shows a tick in place of the number.
  return html`
    <nav class="finals-rounds ${isShort && 'is-short'}" aria-label="${t('finals.rounds', 'Rounds')}">
      ${rounds.map((round) => {
        const left = countLeft(round)
        return html`
          <button class="mw-chip" type="button" data-round="${round.phase}" ${round.phase === first && html`aria-current="true"`}>
            ${round.named > 4 ? t('finals.round.short', { n: round.named }, '1/{n}') : headingOf(round, state, vm.i18n)}
            ${left ? html`<span class="mw-pill">${left}<span class="mw-visually-hidden"> ${t('finals.left', 'left')}</span></span>` : html`<span aria-label="${t('finals.status.done', 'Finished')}">✓</span>`}
          </button>`
      })}
    </nav>`
}

/** A bracket without its matches, which are drawn one by one. */
function renderBracket(
  vm: FinalsViewModel,
  state: FinalsState,
  rounds: readonly BracketRound[],
  isHidden: (phase: number) => boolean = () => false,
): Html {
  // Code and phase name the list that createMatches fills. Change the form here and there
  // together, or the matches find no place.
  const { EvCode } = state.event
  // The value "until-found" lets the browser's search in the page reach a hidden round and reveal
  // it, in browsers that know it.
  return html`
    <div class="finals-bracket">
      ${rounds.map(
        (round) => html`
          <section class="finals-round" data-key="${round.phase}" data-phase="${round.phase}" ${isHidden(round.phase) && html`hidden="until-found"`}>
            <h3 class="mw-frame__top">${headingOf(round, state, vm.i18n)}</h3>
            <ol data-matches="${EvCode}/${round.phase}" data-kept></ol>
          </section>`,
      )}
    </div>`
}

function renderClassification(vm: FinalsViewModel, { event, isLevel, from, to }: ClassificationBracket): Html {
  const { t } = vm.i18n
  const state = vm.brackets().get(event.EvCode)!
  // The first case wins whatever EvShootOff says, as such a bracket is not fed by those knocked
  // out of the main one.
  const help = isLevel
    ? t('finals.levelHelp', 'Played by those who did not qualify for the main bracket, for these places.')
    : event.EvShootOff === 1
      ? t('finals.classificationHelp', 'Played by the archers knocked out in the main bracket, for these places.')
      : t('finals.classificationWaiting', 'Filled automatically with the archers knocked out in the main bracket.')
  const rounds = buildBracket(state)
  // With nothing open the note is left out, rather than showing a zero.
  const open = rounds.flatMap(({ matches }) => matches.filter(isOpen)).length
  return foldOut(
    {
      id: `finals-${event.EvCode}`,
      title: t('finals.classification', { from, to }, 'Places {from} to {to}'),
      note: open ? t('finals.toScore', { n: open }, 'To score: {n}') : undefined,
    },
    html`<p class="mw-muted">${help}</p>${renderBracket(vm, state, rounds)}`,
  )
}

/**
 * In the order of the steps from left to right, with the winner in the middle.
 */
const STEPS = [
  [2, 'silver'],
  [1, 'gold'],
  [3, 'bronze'],
] as const

function renderPodium({ entrants }: BracketDetail, i18n: Translator): Html | undefined {
  const { t } = i18n
  const ranking = finalRanking(entrants)
  // Without a first place there is no podium yet, even if lower ranks are already settled.
  if (ranking[0]?.finalRank !== 1) return
  // Each step filters by rank instead of taking one entry, so all who share a place stand on it,
  // and a place not yet decided leaves its step empty.
  return html`
    <section class="finals-podium" aria-label="${t('finals.podium', 'Podium')}">
      <ol>
        ${STEPS.map(
          ([place, medal]) => html`
            <li class="is-${medal}">
              <span class="finals-medal is-${medal}">${icon(medalIcon)}</span>
              ${ranking
                .filter(({ finalRank }) => finalRank === place)
                .map(
                  (entrant) =>
                    html`<p><strong>${displayName(entrant)}</strong><span class="mw-muted">${originOf(entrant)}</span></p>`,
                )}
            </li>`,
        )}
      </ol>
      ${foldOut(
        {
          id: 'finals-ranking',
          title: t('finals.fullRanking', 'Full final ranking'),
          note: openPlacesText(openPlaces(entrants), i18n) || undefined,
        },
        html`
          <ol class="mw-list finals-ranking">
            ${ranking.map(
              (entrant) => html`
                <li class="mw-list__item" data-key="${entrant.id}">
                  <strong class="mw-num">${entrant.finalRank}</strong>
                  <span class="mw-list__text">
                    <span class="mw-list__title">${displayName(entrant)}</span>
                    <span class="mw-list__note">${originOf(entrant)}</span>
                  </span>
                </li>`,
            )}
          </ol>`,
      )}
    </section>`
}

/** A drawn event: its rounds side by side, and below them the brackets for the places after. */
export function renderBoard(vm: FinalsViewModel, detail: BracketDetail): Html {
  const { i18n } = vm
  const { t } = i18n
  const state = vm.brackets().get(detail.event.EvCode)!
  const rounds = buildBracket(state)
  const first = firstRound(vm, rounds)
  // Phases fall towards the final, so a larger one is an earlier round. On a phone only the chosen
  // round is left. Elsewhere, with round 4 chosen, 32 and 16 are hidden and everything from 8 on
  // is shown; with 16 chosen, only 32 is hidden.
  const isHidden = (phase: number) => (phone.matches ? phase !== first : phase > Math.max(first, AT_A_GLANCE))
  return html`
    ${
      detail.rankingChanged &&
      html`<p class="mw-alert mw-alert--info">${t('finals.rankingChanged', 'The qualification ranking has changed since this draw. The bracket stays as it was drawn; whoever has withdrawn loses by the status that you enter for the match. “Start over”, under Organisation, draws it again.')}</p>`
    }
    ${renderRounds(vm, state, rounds)}
    <div class="mw-frame mw-frame--cards finals-board" data-role="board" tabindex="0" role="group" aria-label="${t('finals.bracket', 'Bracket')}">
      ${renderPodium(detail, i18n)}
      ${renderBracket(vm, state, rounds, isHidden)}
      <p class="mw-muted finals-legend">${t('finals.legend', 'Click a match to enter its score. Winners move on automatically. * = won the shoot-off.')}</p>
      ${detail.classification.map((bracket) => renderClassification(vm, bracket))}
    </div>`
}

/** Brings an element to the left edge of what scrolls around it, or into its middle. */
function scrollTo(element: HTMLElement, around: HTMLElement, isCentred = false) {
  const [own, edge] = [element.getBoundingClientRect(), around.getBoundingClientRect()]
  const before = isCentred ? (edge.width - own.width) / 2 : Number.parseFloat(getComputedStyle(around).paddingLeft)
  // Both edges are measured in the window, so their difference is added to the present scroll
  // position. With the container at 100 and 400 wide, and an element at 700 and 100 wide, centring
  // leaves 150 before it and scrolls by 450.
  around.scrollLeft += own.left - edge.left - before
}

/** Draws the matches into their rounds, and of them only those in which something has changed. */
export function createMatches(screen: HTMLElement, vm: FinalsViewModel) {
  const items = createItems<string>('li')
  // Lives as long as the returned function, so a redraw of the same round does not pull the user
  // back.
  let shownRound = ''

  /** Leads to the chosen round once, and leaves the scrolling to the user from then on. */
  function showRound() {
    const chip = screen.querySelector<HTMLElement>('.finals-rounds [aria-current]')
    // A bracket that is in sight as a whole has no bar.
    if (!chip?.offsetParent) return
    // The event belongs to it, as another event can open at the same phase and has to be scrolled
    // to as well.
    const round = `${vm.detail().event.EvCode}/${chip.dataset.round}`
    if (round === shownRound) return
    shownRound = round
    // The chip goes to the middle of its bar, so its neighbours stay in reach; the round goes to
    // the left edge, with the later ones beside it.
    scrollTo(chip, chip.parentElement!, true)
    scrollTo(screen.querySelector(`.finals-round[data-phase="${chip.dataset.round}"]`)!, find(screen, 'board'))
  }

  return function draw() {
    // Looked up at each drawing, since the frame around them may have been replaced. Without a
    // frame there is nothing to fill.
    const lists = [...screen.querySelectorAll<HTMLElement>('[data-matches]')]
    if (!lists.length) return
    // Takes all brackets of the event, those for lower places too. The code in the key keeps
    // matches of two brackets with the same number apart.
    const matches = [...vm.brackets()].flatMap(([code, state]) =>
      buildBracket(state).flatMap(({ phase, matches }) =>
        matches.map((match) => ({ list: `${code}/${phase}`, key: `${code}/${match[0].FinMatchNo}`, state, match })),
      ),
    )
    // Worked out once for the drawing and handed to each match.
    const shared = { alike: alikeWhenCut(vm.detail().entrants), drafts: matchDraftsOf(vm) }
    const elements = items.draw(matches.map(({ key, state, match }) => [key, renderMatch(vm, state, match, shared)]))
    // Groups positions, not elements: elements and matches run in the same order, so one index
    // serves both. Filtering or sorting either alone would put cards into wrong rounds.
    const byList = groupBy(elements.keys(), (index) => matches[index]!.list)
    for (const list of lists) {
      const own = byList.get(list.dataset.matches!) ?? []
      setChildren(
        list,
        own.map((index) => elements[index]!),
      )
    }
    // Comes last, as the positions it measures depend on the matches being in their lists.
    showRound()
  }
}
