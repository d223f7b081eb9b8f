/*
 * Draws the open event: a head with its steps and buttons, notices, the organisation, and a body
 * that fits how far the event has come. Two fields steer nearly everything: EvFinalFirstPhase,
 * which is 0 without finals, and EvShootOff, which is 1 once the bracket is drawn. Before the draw
 * the body shows the ties, afterwards the board of matches. Nothing is handled here; the buttons
 * and fields carry names and data attributes that the handlers of the brackets screen and of the
 * draw look for.
 */
import chooseIcon from 'lucide-static/icons/chevrons-up-down.svg?raw'
import foldIcon from 'lucide-static/icons/panel-left.svg?raw'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { finalRanking } from '../../core/engine/finals/bracket-rounds'
import { type BracketSize, bracketSizes, suggestedSize } from '../../core/engine/finals/bracket-sizes'
import { roundName } from '../../core/engine/finals/round-names'
import { ianseoEliminationStage } from '../../core/engine/finals/set-up/match-settings'
import { phaseNamed } from '../../core/engine/locks/locks'
import type { Translator } from '../../core/i18n/i18n'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { formatText } from '../../core/ui/match/match-texts'
import { renderSteps } from '../../core/ui/steps'
import { narrow, renderBoard } from './board.view'
import { entrantsText } from './event-list.view'
import type { FinalsViewModel } from './finals.vm'
import { organisationTools } from './organisation'
import { renderTies } from './ties.view'

/**
 * The one lock phase for setting up an event. The row of size and tools and the button that adds
 * finals use the same scope, so they have to stay on the same phase.
 */
const TOURNAMENT_DATA = phaseNamed('tournamentData')

/** Says of some field and 3D events that a stage comes before, which is shot elsewhere. */
function renderIanseoStage({ event }: BracketDetail, { t }: Translator) {
  // Events without such a stage give nothing here, and the notice is left out.
  const stage = ianseoEliminationStage(event)
  if (!stage) return
  const text =
    stage.kind === 'rounds'
      ? t(
          'finals.ianseoElim.rounds',
          { n: stage.rounds },
          'This event has {n} elimination round(s) between the qualification and the finals (World Archery field / 3D format). Marwen does not run this stage: shoot it and enter its scores in Ianseo (Eliminations menu), then come back here for the finals.',
        )
      : t(
          'finals.ianseoElim.pools',
          { kind: stage.kind === 'poolsWg' ? 'World Games' : 'World Archery' },
          'This event uses {kind} pools between the qualification and the finals. Marwen does not run this stage: manage it in Ianseo (Eliminations menu), then come back here for the finals.',
        )
  return html`<p class="mw-alert mw-alert--warning">${text}</p>`
}

/** "16 archers · 1/8 finals" */
export function sizeText({ phase, qualified }: BracketSize, team: boolean, { t }: Translator): string {
  // Phase 0 stands for no finals, so there is neither a number nor a round to name.
  if (!phase) return t('finals.size.none', 'No finals')
  const text = { n: qualified, round: roundName(phase === 1 ? 0 : phase, t) }
  return team
    ? t('finals.size.optionTeam', text, '{n} teams · {round}')
    : t('finals.size.option', text, '{n} archers · {round}')
}

/** How many go through, with the size that fits the event. */
function renderSize(vm: FinalsViewModel, { event, team, locRule, entrants }: BracketDetail): Html {
  const { t } = vm.i18n
  // Entrants without a rank do not count towards the suggestion. The draw counts in the same way
  // when it adds finals, so both arrive at the same size.
  const suggested = suggestedSize(entrants.filter(({ rank }) => rank).length, team)
  return html`
    <label class="mw-field">
      <span class="mw-field__label">${t('finals.size.label', 'Who goes through')}</span>
      <select class="mw-input" name="size" data-lock-write ${!vm.may(vm.operations().setPhase) && html`disabled`}>
        ${bracketSizes(locRule, team).map((size) => {
          const { phase } = size
          const isCurrent = phase === event.EvFinalFirstPhase
          const isSuggested = phase === suggested?.phase && !isCurrent
          return html`<option value="${phase}" ${isCurrent && html`selected`}>${sizeText(size, team, vm.i18n)}${isSuggested && ` — ${t('finals.size.suggested', 'suggested')}`}</option>`
        })}
      </select>
    </label>`
}

/** What is decided of an event before its matches, and rarely changed once they are shot. */
function renderOrganisation(vm: FinalsViewModel, detail: BracketDetail): Html {
  const { i18n, tournamentId } = vm
  const isDrawn = detail.event.EvShootOff === 1
  const lock = { i18n, tournamentId, phase: TOURNAMENT_DATA }
  // An event without finals has no matches to organise, so it gets the choice of size but no
  // tools.
  const tools = detail.event.EvFinalFirstPhase ? organisationTools(vm, detail) : []
  // May be empty, in which case the link is left out even though the bracket is drawn.
  const bracketAddress = vm.printsAddress('brackets')
  return html`
    <div class="finals-organisation">
      <div class="mw-row" ${lockScope(tournamentId, TOURNAMENT_DATA)}>
        ${renderSize(vm, detail)}
        ${tools.map(({ id, label }) => html`<button class="mw-btn mw-btn--secondary" type="button" data-tool="${id}">${label}</button>`)}
        ${isDrawn && bracketAddress && html`<a class="mw-btn mw-btn--secondary" href="${bracketAddress}">${i18n.t('finals.printBracket', 'Print the bracket')}</a>`}
        ${lockNotice(lock)}
      </div>
      ${
        isDrawn &&
        vm.may(vm.operations().reset) &&
        html`<button class="mw-btn mw-btn--secondary" type="button" data-role="reset" data-lock-write>${i18n.t('finals.reset', 'Start over')}</button>`
      }
    </div>`
}

/**
 * Picks the body by going through the obstacles in order: no finals chosen, then nobody ranked,
 * then not yet drawn. The order matters, because an event without finals should say so even while
 * it has no scores.
 */
function renderBody(vm: FinalsViewModel, detail: BracketDetail): Html {
  const { t } = vm.i18n
  const { event, team, entrants } = detail
  const ranked = entrants.filter(({ rank }) => rank).length
  if (!event.EvFinalFirstPhase) {
    // Without a suggested size there is no number to offer, so the button is missing, as it is for
    // those who may not set the phase. The number shown is the count of qualifiers, not the phase.
    const n = suggestedSize(ranked, team)?.qualified
    return emptyState({
      icon: renderIcon('finals'),
      title: t('finals.off.text', 'This event goes straight from qualification to the final ranking.'),
      action:
        !!n &&
        vm.may(vm.operations().setPhase) &&
        html`
          <div ${lockScope(vm.tournamentId, TOURNAMENT_DATA)}>
            <button class="mw-btn mw-btn--primary" type="button" data-role="add-finals" data-lock-write>${t('finals.off.enable', { n }, 'Add finals for the top {n}')}</button>
          </div>`,
    })
  }
  if (!ranked) {
    return emptyState({
      icon: renderIcon('results'),
      title: team
        ? t(
            'finals.waiting.teamText',
            'No complete team yet: teams are made up automatically from the qualification scores of each club.',
          )
        : t('finals.waiting.text', 'Nobody has a qualification score in this event yet. Come back once scores are in.'),
      action: html`<a class="mw-btn mw-btn--primary" href="#/results">${t('nav.results', 'Results')}</a>`,
    })
  }
  // By now the event has finals and at least one ranked entrant, so there is either a drawn
  // bracket to show or a ranking whose ties can be settled.
  return event.EvShootOff === 1 ? renderBoard(vm, detail) : renderTies(vm, detail)
}

/** The open event, from the choice of its size to its podium. */
export function renderEvent(vm: FinalsViewModel, detail: BracketDetail): Html {
  const { i18n } = vm
  const { t } = i18n
  const { event, team, entrants } = detail
  // The summary comes from the list and the detail from the open event. If the list has no such
  // code, the head leaves out the count and shows the format alone.
  const summary = vm.state.brackets!.events.find(({ code }) => code === event.EvCode)
  const isDrawn = event.EvShootOff === 1
  // Finished means that the final ranking begins with a first place. An empty ranking gives
  // undefined and so counts as unfinished.
  const isDone = isDrawn && finalRanking(entrants)[0]?.finalRank === 1
  const steps = [
    t('finals.step.size', 'Bracket size'),
    t('finals.step.ties', 'Ties'),
    t('finals.step.matches', 'Matches'),
    t('finals.step.podium', 'Podium'),
  ]
  // An index into the steps above, tested from the earliest on. No finals gives 0, finals without
  // a draw 1, a draw without a winner 2, and a draw with a winner 3. Changing the order of the
  // steps means changing these numbers too.
  const step = !event.EvFinalFirstPhase ? 0 : !isDrawn ? 1 : isDone ? 3 : 2
  // Without finals the phase is 0, so 2 is passed instead and the head can still name a format.
  const format = formatText(event, event.EvFinalFirstPhase || 2, i18n)
  const ranked = entrants.filter(({ rank }) => rank).length
  // Unset counts as closed. The comparison also makes a real boolean of it, so that aria-expanded
  // says true or false and never undefined.
  const showsOrganisation = vm.place().showsOrganisation === true
  const cardsAddress = vm.printsAddress('match-cards')
  const printCards = t('finals.printCards', 'Print the next score cards')
  // Fills the hint about byes: 12 ranked for 16 places gives n 12 and q 16, and the hint is shown.
  // With 16 or more ranked every place is taken and it stays away, as it does without finals, with
  // nobody ranked or after the draw.
  const byes = { n: ranked, q: event.EvNumQualified }
  // Before the draw the organisation is always in view, because the size is chosen there.
  // Afterwards it appears only on request, through the button that exists from then on.
  return html`
    <header class="finals-event__head ${isDrawn && 'is-drawn'}">
      <div>
        <h2 class="mw-card__title"><button class="finals-fold" type="button" data-role="events" title="${t('finals.events', 'Events')}">${icon(narrow.matches ? chooseIcon : foldIcon)}${event.EvEventName || event.EvCode}</button></h2>
        <p class="mw-muted">${[summary && entrantsText(summary, i18n), format].filter(Boolean).join(' · ')}</p>
      </div>
      ${renderSteps(t('finals.steps', 'Steps of the finals'), steps, step)}
      ${isDrawn && cardsAddress && html`<a class="mw-btn mw-btn--secondary mw-btn--icon" href="${cardsAddress}" aria-label="${printCards}" title="${printCards}">${icon(printIcon)}</a>`}
      ${isDrawn && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="organisation" aria-expanded="${String(showsOrganisation)}">${t('finals.setup.tools', 'Organisation')}</button>`}
    </header>
    ${renderIanseoStage(detail, i18n)}
    ${(!isDrawn || showsOrganisation) && renderOrganisation(vm, detail)}
    ${
      !isDrawn &&
      event.EvFinalFirstPhase > 0 &&
      ranked > 0 &&
      ranked < event.EvNumQualified &&
      html`<p class="mw-muted">${
        team
          ? t(
              'finals.byesHintTeam',
              byes,
              'Only {n} {n|team|teams} for {q} places: the best seeds get a bye in the first round.',
            )
          : t(
              'finals.byesHint',
              byes,
              'Only {n} {n|archer|archers} for {q} places: the best seeds get a bye in the first round.',
            )
      }</p>`
    }
    ${renderBody(vm, detail)}`
}
