/*
 * Draws the scoring tab and turns presses and typing in it into calls on the view model. An open
 * card takes the whole tab; otherwise there is a list of targets, archers, matches or cards, with
 * its filters above. Rows carry their keys in data attributes, which the listeners of bindScoring
 * read back, and a target or an archer leads on to its cards that way. What is typed for a match
 * goes to matches.typeResult as it is typed, and the submit hands it to saveResult.
 */
import nextIcon from 'lucide-static/icons/chevron-right.svg?raw'
import type { EntryContext, TargetContext } from '../../core/engine/zedazire/qualification-cards'
import type { ContextType } from '../../core/engine/zedazire/zedazire.store'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockToggleMarkup } from '../../core/ui/lock/lock-toggle'
import { leadToSecondScore } from '../../core/ui/match/result-fields'
import { searchField } from '../../core/ui/search-field'
import { bindCard, renderCard } from './card.view'
import { renderDuel } from './match.view'
import { openMatch, saveResult } from './matches'
import { MATCHES, QUALIFICATION } from './phases'
import { renderWaiting } from './waiting.view'
import type { ZedazireViewModel } from './zedazire.vm'

/**
 * How long the search waits after the last key before it asks for a new list.
 */
const TYPING_MILLISECONDS = 300

function renderTypes(vm: ZedazireViewModel): Html {
  const { t } = vm.i18n
  const { type } = vm.place
  const types: [ContextType, string][] = [
    ['target', t('zedazire.context.target', 'Target')],
    ['entry', t('zedazire.context.entry', 'Archer')],
    ['match', t('zedazire.context.match', 'Duel')],
  ]
  // Cards are reached through their target or archer.
  const current = type === 'qualification' ? (vm.place.filter.targetNo ? 'target' : 'entry') : type
  // After a press on target 12 the filter holds its targetNo, so Target stays pressed above its
  // cards. After a press on an archer it holds an entryCode instead, and Archer stays pressed.
  return html`
    <div class="mw-segments" role="group" aria-label="${t('zedazire.scoring.modeSelector', 'Scoring mode')}">
      ${types.map(([id, label]) => html`<button type="button" data-type="${id}" aria-pressed="${String(id === current)}">${label}</button>`)}
    </div>`
}

function renderTarget(
  { id, session, target, pending, entries }: TargetContext,
  { i18n: { t } }: ZedazireViewModel,
): Html {
  // With 3 of 4 entries pending in session 1 the note reads "Session 1 · 3 of 4 to score". With 0
  // pending it says that all are scored, and a tick takes the place of the arrow.
  const text = { session, pending, entries }
  return html`
    <li data-key="${id}">
      <button class="mw-list__item" type="button" data-target="${target}" data-session="${session}">
        <strong class="zedazire-badge">${target}</strong>
        <span class="mw-list__text"><span class="mw-list__note">${
          pending
            ? t('zedazire.target.pending', text, 'Session {session} · {pending} of {entries} to score')
            : t('zedazire.target.done', text, 'Session {session} · all scored')
        }</span></span>
        ${pending ? icon(nextIcon) : html`<span class="mw-pill mw-pill--success" aria-hidden="true">✓</span>`}
      </button>
    </li>`
}

/**
 * An empty place or category is left out before joining, so no dot stands alone beside the other.
 */
const renderEntry = ({ id, listedName, place, category, entryCode }: EntryContext): Html => html`
  <li data-key="${id}">
    <button class="mw-list__item" type="button" data-entry="${entryCode}">
      <span class="mw-list__text"><span class="mw-list__title">${listedName}</span><span class="mw-list__note">${[place, category].filter(Boolean).join(' · ')}</span></span>${icon(nextIcon)}
    </button>
  </li>`

function renderRows(vm: ZedazireViewModel): Html {
  const { t } = vm.i18n
  const { list } = vm.state
  // A list that is not there yet differs from one that was read and is empty: the first may still
  // come, the second says that nothing fits the selection.
  if (!list) return renderWaiting(vm)
  if (!list.contexts.length) {
    return html`<p class="mw-card mw-muted">${t('zedazire.scoring.empty', 'No scoring context found for this selection.')}</p>`
  }
  // These are functions so that only the one for the list's type runs, since each cast holds for
  // that type alone. The choice goes by list.type and not by vm.place.type, because the type was
  // kept with the contexts when they were read, and the place may have moved on.
  const rows = {
    target: () => (list.contexts as TargetContext[]).map((target) => renderTarget(target, vm)),
    entry: () => (list.contexts as EntryContext[]).map(renderEntry),
    match: () => vm.matches.duels().map((duel) => renderDuel(vm.matches, duel)),
    qualification: () =>
      vm.cards.all().map(
        ({ id, qualificationId, place, listedName, category, score }) => html`
          <li data-key="${id}">
            <button class="mw-list__item" type="button" data-card="${qualificationId}">
              <strong class="zedazire-badge">${place || '–'}</strong>
              <span class="mw-list__text"><span class="mw-list__title">${listedName}</span><span class="mw-list__note">${category}</span></span>
              <strong>${score}</strong>
            </button>
          </li>`,
      ),
  }
  // A list can still stand here when the last read got no answer. The warning then goes above it,
  // and the rows remain usable.
  return html`
    ${vm.isUnanswered() && html`<p class="mw-alert mw-alert--warning" role="status">${t('zedazire.offline.title', 'No network')}</p>`}
    <ul class="mw-list mw-card mw-card--flush">${rows[list.type]()}</ul>`
}

/** The open card alone, else the list to choose from. */
export function renderScoring(vm: ZedazireViewModel): Html {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  // The open card comes first and returns early, so type buttons, lock toggles and search make
  // room for it.
  const card = vm.cards.card()
  if (card) return renderCard(vm.cards, card)
  const { type, filter } = vm.place
  // Matches have two phases to lock, individual and team, so their toggles are named.
  // Qualification has one, shown compact. Whoever may not lock gets them fixed.
  const isOfMatches = type === 'match'
  const phases = isOfMatches ? MATCHES : [QUALIFICATION]
  return html`
    <div class="zedazire-choice">
      <h2 class="mw-visually-hidden">${t('zedazire.scoring.title', 'Scoring')}</h2>
      ${renderTypes(vm)}
      ${phases.map((phase) => lockToggleMarkup({ i18n, tournamentId, phase, compact: !isOfMatches, isNamed: isOfMatches, isFixed: !vm.mayLock() }))}
    </div>
    ${type !== 'target' && searchField(t('zedazire.scoring.search', 'Name, licence or event'), filter.search ?? '')}
    ${renderRows(vm)}`
}

export function bindScoring(panel: HTMLElement, vm: ZedazireViewModel) {
  const { matches } = vm
  // The match is looked up at each use, so a handler works on its present state. The ! relies on
  // the controls that call this being drawn only inside an open match.
  const openDuel = () => matches.openDuel()!

  on(panel, 'click', '[data-type]', ({ dataset }) => vm.showList(dataset.type as ContextType))
  // Data attributes are strings: the session is turned into a number for the filter, while the
  // target number stays text.
  on(panel, 'click', '[data-target]', ({ dataset }) =>
    vm.showList('qualification', { session: Number(dataset.session), targetNo: dataset.target }),
  )
  on(panel, 'click', '[data-entry]', ({ dataset }) => vm.showList('qualification', { entryCode: dataset.entry }))

  let typing: ReturnType<typeof setTimeout> | undefined
  on(panel, 'input', '[data-role=search]', ({ value }) => {
    // Each key restarts the wait. Three letters typed 100 ms apart lead to one search, 300 ms
    // after the last of them.
    clearTimeout(typing)
    typing = setTimeout(() => vm.search(value.trim()), TYPING_MILLISECONDS)
  })

  on(panel, 'click', '[data-duel]', ({ dataset }) => {
    // A press on the match that is already open closes it, as undefined stands for no match.
    matches.turnTo(dataset.duel === vm.place.duel ? undefined : dataset.duel)
    // With "nearest" the page moves no further than needed, and not at all if the actions are in
    // view. The ?. covers a panel without them.
    panel.querySelector('.zedazire-match__actions')?.scrollIntoView({ block: 'nearest' })
  })
  function typeScore(side: number, score: string) {
    // with() copies the scores, so the stored result is not altered in place: ['6', ''] with side
    // 1 and '4' gives ['6', '4']. What the result lacked was said of the old values, so it is
    // cleared.
    const typed = matches.resultOf(openDuel())
    const scores = typed.scores.with(side, score) as typeof typed.scores
    matches.typeResult(openDuel(), { ...typed, scores, lacks: undefined })
  }
  // The side is the last character of the field's name, so a name ending in 1 means the second
  // score. This holds as long as sides are single digits.
  on(panel, 'input', '[data-role=result] [name^=score]', ({ name, value }) =>
    typeScore(Number(name.at(-1)), value.trim()),
  )
  // A pressed value takes the same way as a typed one, so both replace the score and clear what
  // was lacking.
  on(panel, 'click', '[data-points]', ({ dataset }) => typeScore(Number(dataset.side), dataset.points!))
  on(panel, 'click', '[data-shoot-off]', ({ dataset }) =>
    matches.typeResult(openDuel(), {
      ...matches.resultOf(openDuel()),
      shootOff: Number(dataset.shootOff),
      lacks: undefined,
    }),
  )
  leadToSecondScore(panel)
  on(panel, 'submit', '[data-role=result]', (_form, event) => {
    event.preventDefault()
    saveResult(matches, openDuel())
  })
  on(panel, 'click', '[data-role=score-match]', () => openMatch(matches, openDuel()))
  on(panel, 'click', '[data-role=confirm-match]', () => matches.confirmMatch(openDuel()))
  on(panel, 'click', '[data-role=advance]', () => matches.advance(openDuel()))
  on(panel, 'click', '[data-role=back]', vm.closeCard)
  // The caller needs what bindCard returns, to begin a card before a redraw and focus it
  // afterwards.
  return bindCard(panel, vm.cards, vm.takeScan)
}
