/*
 * Shows the matches of each bracket as small forms for two final scores, and stores what is typed
 * there. Typing puts the values into the kept drafts under the key of the match and redraws that
 * form alone. A submit turns the draft into an entry, hands it to `vm.enterMatch` and drops the
 * draft before the answer arrives; if storing fails, the draft can come back with a problem text
 * and the newly read entry as its `was`. Drawing and handlers both prefer a draft to the stored
 * result, as long as the same archers stand in the match.
 */
import checkIcon from 'lucide-static/icons/check.svg?raw'
import { type FinalsState, type Match, matchAt, phaseOf } from '../../../core/engine/finals/bracket'
import { buildBracket, matchStatus } from '../../../core/engine/finals/bracket-rounds'
import { displayName } from '../../../core/engine/finals/entrant-names'
import { formatOf } from '../../../core/engine/finals/match'
import { isLevel } from '../../../core/engine/finals/match-result'
import { namedRound, phaseName } from '../../../core/engine/finals/round-names'
import { isCoded } from '../../../core/errors'
import { failureText } from '../../../core/i18n/failures'
import { keptDrafts } from '../../../core/storage/kept-drafts'
import { on, redraw, typeIn } from '../../../core/ui/dom'
import { emptyState } from '../../../core/ui/empty-state'
import { type Html, html } from '../../../core/ui/html'
import { icon, renderIcon } from '../../../core/ui/icons/icons'
import { mayHandOver } from '../../../core/ui/match/hand-over'
import { matchKey } from '../../../core/ui/match/match-drafts'
import { lackText } from '../../../core/ui/match/match-texts'
import { leadToSecondScore } from '../../../core/ui/match/result-fields'
import { renderNoEvents } from '../brackets.view'
import type { FinalsViewModel } from '../finals.vm'
import type { Kind } from '../place'
import { entryFor, type PaperResult, paperResult } from './paper-result'

/** What is typed and not stored yet. */
const draftsOf = ({ tournamentId, user }: FinalsViewModel) =>
  keptDrafts<PaperResult>('typed-papers', tournamentId, user)

/**
 * The match number alone would not do: several brackets can be on the screen at once, and their
 * drafts share one store.
 */
const keyOf = ({ team, event }: FinalsState, [{ FinMatchNo }]: Match) => matchKey(team, event.EvCode, FinMatchNo)

/** Whether those for whom it was typed still stand in the match. */
const isAbout = ({ was }: PaperResult, match: Match) =>
  was.sides.every(({ athlete }, side) => athlete === match[side]!.FinAthlete)

/**
 * A draft typed for other archers is passed over but not deleted, so that old scores never appear
 * beside new names. Callers then fall back to the stored result.
 */
function draftOf(vm: FinalsViewModel, state: FinalsState, match: Match): PaperResult | undefined {
  const draft = draftsOf(vm).get(keyOf(state, match))
  return draft && isAbout(draft, match) ? draft : undefined
}

/** The fields of a match of two. */
function renderScores(vm: FinalsViewModel, state: FinalsState, match: Match): Html {
  const { t } = vm.i18n
  const names = match.map(({ FinAthlete }) => displayName(vm.entrant(FinAthlete)))
  const draft = draftOf(vm, state, match)
  const typed = draft ?? paperResult(state, match)
  const isFixed = !vm.mayEnterMatches() && html`disabled`
  // Nobody shoots off against whoever is not there.
  const hasShootOff = isLevel(typed) && !match.some(({ FinIrmType }) => FinIrmType)
  const name = (side: 0 | 1) => html`
    <span class="finals-paper__name ${match[side].FinWinLose === 1 && 'is-winner'}">
      ${match[side].FinWinLose === 1 && html`${icon(checkIcon)}<span class="mw-visually-hidden">${t('finals.bracket.winner', 'Winner')}</span>`}${names[side]}
    </span>`
  // A problem concerns the result as a whole, so both inputs are marked invalid.
  const score = (side: 0 | 1) => html`
    <input class="mw-input" name="score${side}" ${isFixed} inputmode="numeric" maxlength="3" autocomplete="off" value="${typed.scores[side]}" aria-label="${names[side]}" ${typed.problem && html`aria-invalid="true"`} data-lock-write>`
  // The select is hidden and not left out, so that the input handler finds `shootOff` in the form
  // data whether or not the scores are level. The button shows only with a draft, as there is
  // nothing to save without one.
  return html`
    ${name(0)} ${score(0)} <span aria-hidden="true">–</span> ${score(1)} ${name(1)}
    <select class="mw-input" name="shootOff" ${isFixed} aria-label="${t('finals.bracket.shootoff', 'Shoot-off')}" ${!hasShootOff && html`hidden`} data-lock-write>
      <option value="">${t('finals.bracket.shootoffWon', 'Won the shoot-off…')}</option>
      ${names.map((name, side) => html`<option value="${side}" ${side === typed.shootOff && html`selected`}>${name}</option>`)}
    </select>
    <button class="mw-btn mw-btn--primary" ${!draft && html`hidden`} data-lock-write>${t('finals.bracket.saveScore', 'Save')}</button>
    ${typed.problem && html`<p class="mw-field__error" role="alert">${typed.problem}</p>`}`
}

/**
 * A bye has no score to type. It gets a plain row without `data-paper`, so `focusNext` in the
 * submit handler passes over it.
 */
function renderMatch(vm: FinalsViewModel, state: FinalsState, match: Match): Html {
  const { EvCode } = state.event
  const [{ FinMatchNo }] = match
  const key = `${EvCode}/${FinMatchNo}`
  if (matchStatus(match) === 'bye') {
    const { FinAthlete } = match.find((side) => side.FinAthlete)!
    return html`
      <li class="finals-paper" data-key="${key}">
        <span class="finals-paper__name">${displayName(vm.entrant(FinAthlete))}</span><span class="mw-muted">${vm.i18n.t('finals.bye', 'bye')}</span>
      </li>`
  }
  // `data-paper` and `data-bracket` are how `opened` finds the match of a form again.
  return html`
    <li data-key="${key}">
      <form class="finals-paper" data-paper="${FinMatchNo}" data-bracket="${EvCode}" novalidate>${renderScores(vm, state, match)}</form>
    </li>`
}

function renderRounds(vm: FinalsViewModel, state: FinalsState): Html[] {
  const { t } = vm.i18n
  return buildBracket(state).flatMap(({ phase, matches }) => {
    const known = matches.filter((match) => !['empty', 'waiting'].includes(matchStatus(match)))
    // Phase 0 is split so that its first known match and the rest get sections of their own, each
    // headed by the phase of its first match number. With a single known match there, the second
    // group is empty and the filter below drops it.
    const byPhase = phase ? [known] : [known.slice(0, 1), known.slice(1)]
    return byPhase
      .filter((matches) => matches.length)
      .map(
        (matches) => html`
          <section data-key="${state.event.EvCode}-${phaseOf(matches[0]![0].FinMatchNo)}">
            <h3 class="finals-papers__round">${phaseName(namedRound(state.event, phaseOf(matches[0]![0].FinMatchNo)), t)}</h3>
            <ul>${matches.map((match) => renderMatch(vm, state, match))}</ul>
          </section>`,
      )
  })
}

function renderBrackets(vm: FinalsViewModel): Html {
  const { t } = vm.i18n
  const { detail } = vm.state.brackets!
  if (!detail) return renderNoEvents(vm)
  if (detail.event.EvShootOff !== 1) {
    return emptyState({
      icon: renderIcon('finals'),
      title: t('finals.scoring.notDrawn', 'This bracket is not drawn yet: draw it in its own tab first.'),
    })
  }
  // Brackets in the classification are titled by the places they decide: { from: 5, to: 8 } gives
  // "Places 5 to 8". A code that is not in this map takes the name of its event.
  const places = new Map(detail.classification.map(({ event, from, to }) => [event.EvCode, { from, to }]))
  return html`
    <div class="mw-card finals-papers">
      ${[...vm.brackets()].map(([code, state]) => {
        const rounds = renderRounds(vm, state)
        const range = places.get(code)
        if (!rounds.length) return undefined
        const title = range ? t('finals.classification', range, 'Places {from} to {to}') : state.event.EvEventName
        return html`<section class="finals-papers__bracket" data-key="${code}"><h2 class="mw-card__title">${title}</h2>${rounds}</section>`
      })}
    </div>`
}

/** Final scores, typed from the score cards of the matches. */
export function renderResults(vm: FinalsViewModel): Html {
  const { t } = vm.i18n
  const { kind, events } = vm.place()
  const { brackets } = vm.state
  // The place can already name one kind while the state still holds the other, or nothing yet.
  // Drawing then would list the events of the wrong kind.
  if (brackets?.kind !== kind)
    return html`<p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p>`
  const kinds: [Kind, string][] = [
    ['brackets', t('finals.type.individual', 'Individual')],
    ['teamBrackets', t('finals.type.team', 'Team')],
  ]
  // The same holds for the event: the list can be right while the detail is still that of the
  // event chosen before. The brackets wait until both codes agree.
  const isRead = (brackets.detail?.event.EvCode ?? '') === events[kind]
  return html`
    <div class="finals-scroll">
      <div class="mw-row">
        <div class="mw-segments" role="group" aria-label="${t('finals.form.type', 'Type')}">
          ${kinds.map(([id, label]) => html`<button type="button" data-kind-of="${id}" aria-pressed="${String(id === kind)}">${label}</button>`)}
        </div>
        <select class="mw-input finals-choice" data-role="paper-event" aria-label="${t('finals.events', 'Events')}">
          ${brackets.events
            .filter(({ parent, firstPhase }) => !parent && firstPhase)
            .map(
              ({ code, name }) =>
                html`<option value="${code}" ${code === events[kind] && html`selected`}>${name}</option>`,
            )}
        </select>
        <span class="mw-muted">${t('finals.scoring.hint', 'Type both scores and press Enter: the match is decided and confirmed.')}</span>
      </div>
      ${isRead && renderBrackets(vm)}
    </div>`
}

export function bindResults(screen: HTMLElement, vm: FinalsViewModel) {
  const { i18n } = vm
  const { t } = i18n
  // Has to be the store that `draftOf` reads, since what is set here must show in the next
  // drawing.
  const drafts = draftsOf(vm)

  // Looks state and match up anew at each event, so that no handler works on those of an earlier
  // drawing. `typed` falls back to the stored result and so does not tell whether a draft exists;
  // the submit handler asks `draftOf` for that.
  function opened(form: HTMLElement) {
    const state = vm.brackets().get(form.dataset.bracket!)!
    const match = matchAt(state, Number(form.dataset.paper))!
    const key = keyOf(state, match)
    return { state, match, key, typed: draftOf(vm, state, match) ?? paperResult(state, match) }
  }

  on(screen, 'click', '[data-kind-of]', ({ dataset }) => {
    const kind = dataset.kindOf as Kind
    // The place holds an event for each kind, so a switch opens the one noted for the other kind.
    vm.openEvent(kind, vm.place().events[kind])
  })
  on<HTMLSelectElement>(screen, 'change', '[data-role=paper-event]', ({ value }) =>
    vm.openEvent(vm.place().kind, value),
  )
  on(screen, 'input', '[data-paper] :is(input, select)', (field) => {
    const { state, match, key, typed } = opened(field.form!)
    const { score0, score1, shootOff } = Object.fromEntries(new FormData(field.form!)) as Record<string, string>
    // At the first key `typed` is the stored result, so its `was` notes what stood there before;
    // later keys carry the same `was` along. The choice of the first side arrives as the text '0',
    // which is truthy and becomes the number 0, while no choice gives undefined.
    drafts.set(key, {
      ...typed,
      scores: [score0!, score1!],
      shootOff: shootOff ? Number(shootOff) : undefined,
      problem: undefined,
    })
    // The others stay as they are: a bracket of 128 has hundreds.
    redraw(field.form!, renderScores(vm, state, match))
  })
  leadToSecondScore(screen)
  on<HTMLFormElement>(screen, 'submit', '[data-paper]', async (form, event) => {
    event.preventDefault()
    const { state, match, key, typed } = opened(form)
    // The forms are looked up at the moment of the call, as drawings may have added or removed
    // some. After the last form there is no next one, and `typeIn` gets undefined.
    const focusNext = () => {
      const forms = [...screen.querySelectorAll<HTMLFormElement>('[data-paper]')]
      typeIn(forms[forms.indexOf(form) + 1]?.querySelector('input'))
    }
    // Enter in an untouched match only moves on, so going down the list does not store old results
    // again.
    if (!draftOf(vm, state, match)) return focusNext()
    const refuse = (problem: string) => {
      drafts.set(key, { ...typed, problem })
      vm.draw()
    }
    // The highest value on the keypad limits which totals are possible.
    const entry = entryFor(state, match, typed, Math.max(...vm.detail().keypad.map(({ value }) => value)))
    if (typeof entry === 'string') return refuse(lackText(entry, formatOf(state, match), i18n))
    const { EvCode } = state.event
    const [{ FinMatchNo }] = match
    // The draft is untouched up to here, so a refusal leaves the scores as they were typed.
    if (!(await mayHandOver(vm, EvCode, FinMatchNo, entry))) return

    const label = match.map(({ FinAthlete }) => displayName(vm.entrant(FinAthlete))).join(' – ')
    // Saving is started here but awaited only after the draft is gone, the screen is drawn and the
    // focus has moved, so the next match can be typed without waiting. `typed` keeps the values
    // for the case of a failure.
    const saving = vm.enterMatch(EvCode, FinMatchNo, { ...entry, was: typed.was }, label, form)
    drafts.set(key, undefined)
    vm.draw()
    focusNext()
    try {
      await saving
    } catch (error) {
      // Reads what is stored before anything is compared: the failure may come from somebody
      // else's entry.
      await vm.refresh()
      if (!form.isConnected) return
      const now = opened(form)
      // With other archers in the match, the typed scores no longer belong to it. The failure is
      // only reported, and no draft is put back.
      if (!isAbout(typed, now.match)) return void vm.toastService.error(failureText(error, i18n))
      // A second try goes over what the user sees by now.
      const stored = paperResult(now.state, now.match)
      const texts = { stored: stored.scores.join('–'), own: typed.scores.join('–') }
      const problem = isCoded(error, 'SCORE_CHANGED')
        ? `${t('finals.conflict', texts, 'Somebody else has entered this match meanwhile: {stored}. Yours is {own}.')} ${t('finals.scoring.again', 'Save again to replace it.')}`
        : failureText(error, i18n)
      // The next save has to be compared with what the user sees now. If 6–2 was typed while a
      // colleague stored 2–6, the second try carries 2–6 as its `was`; with the old one it would
      // meet the same conflict again.
      drafts.set(now.key, { ...typed, was: stored.was, problem })
      vm.draw()
    }
  })
}
