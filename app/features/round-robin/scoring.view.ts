/*
 * Shows the matches of an event as cards and takes in what is typed on them. At each input, take
 * gathers the whole card into a typed match, hands it to vm.type and redraws that card alone; what
 * is typed is shown in place of the stored score until it is stored or dropped. save checks the
 * typed match, sends it through vm.saveMatch and writes the reason of a refusal into it. Round,
 * search text and last saved match sit in one object shared by the whole module, which shownRound
 * resets for another event.
 */
import { groupBy, sum } from '../../core/collections'
import { irmMark } from '../../core/engine/ranking/irm'
import { IRM_CODES } from '../../core/engine/round-robin/irm-codes'
import { isOver, type PoolFormat, scoresOf } from '../../core/engine/round-robin/match-progress'
import { roundRobinOperations } from '../../core/engine/round-robin/round-robin.operations'
import type { PoolMatch, PoolMatches, PoolMatchSide } from '../../core/engine/round-robin/round-robin.reads'
import type { MatchScore } from '../../core/engine/round-robin/round-robin.store'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { writeDay } from '../../core/i18n/typed'
import { normalizeSearchText, searchFor } from '../../core/search'
import { on, redraw, selectOnClick, typeIn } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { searchField } from '../../core/ui/search-field'
import { hearOnce } from '../../core/ui/second-press'
import { roundLabel } from './match-days.view'
import { matchKey, type RoundRobinViewModel } from './round-robin.vm'
import { roundsOf } from './set-up'
import {
  bothOf,
  endsText,
  entriesOf,
  hasGap,
  isOvertaken,
  nameOf,
  pairKey,
  storedMatch,
  type TypedMatch,
} from './typed-match'

const MOST_IN_NOTES = 30

/** What the list of an event is narrowed to; it stays while the screen is left and entered again. */
const shown = {
  event: '',
  round: 0,
  query: '',
  /** The match that was stored last: its card says so. */
  saved: '',
}

/**
 * One side is enough, so a match in which nobody stands at all counts as a bye too.
 */
const isBye = ({ sides }: PoolMatch) => sides.some((side) => side.isBye)

/**
 * Picks out what isOver and scoresOf need to know, so that the cards and the Enter key judge a
 * match by the same format.
 */
export const formatOf = ({ ends, mostAnEnd, scoreMode }: PoolMatches): PoolFormat => ({
  ends,
  mostAnEnd,
  isOfSets: scoreMode === 1,
})

/** Whether a match that was entered may yet end otherwise: one end of four decides it as the points are given. */
export const isUnfinished = (matches: PoolMatches, { sides }: PoolMatch) =>
  sides.every(({ confirmed, isBye }) => confirmed && !isBye) && !isOver(sides, formatOf(matches))

/** The first round with a match that nobody has entered: the one being shot. 0 for all rounds once they are done. */
function dueRound({ matches }: PoolMatches) {
  // The first side speaks for the whole match. With round 1 entered and matches of 2 and 3 open,
  // the result is 2. The empty case is caught below, since Math.min of nothing is Infinity.
  const open = matches.filter((match) => !isBye(match) && !match.sides[0].confirmed)
  return open.length ? Math.min(...open.map(({ round }) => round)) : 0
}

/**
 * Resets the shared state while rendering, when the event is another one or the chosen round no
 * longer exists after a new draw. Round 0, which stands for all rounds, is accepted as it is.
 */
function shownRound({ tournamentId, state: { matches } }: RoundRobinViewModel) {
  // The tournament belongs to the key, since two tournaments may use the same event code.
  const event = `${tournamentId}/${matches!.eventCode}`
  const isKnown = !shown.round || roundsOf(matches!).includes(shown.round)
  if (shown.event !== event || !isKnown) {
    Object.assign(shown, { event, round: dueRound(matches!), query: '', saved: '' })
  }
  return shown.round
}

/** The match as it stands in its fields. */
const shownMatch = (vm: RoundRobinViewModel, match: PoolMatch) => vm.typedOf(match) ?? storedMatch(match)

function targetsOf([one, other]: readonly PoolMatchSide[], { i18n: { t } }: RoundRobinViewModel) {
  // Nothing is shown before targets are given. Both sides on 4 read "Target 4"; sides on 4 and 5
  // read "Targets 4–5".
  if (!one?.target) return
  if (one.target === other?.target) return t('roundRobin.scoring.targetOne', { a: one.target }, 'Target {a}')
  return t('roundRobin.scoring.targetTwo', { a: one.target, b: other!.target }, 'Targets {a}–{b}')
}

/**
 * The score follows what is typed at each key, but the mark of the winner comes from the stored
 * match and changes only when that does.
 */
function renderSide(vm: RoundRobinViewModel, match: PoolMatch, typed: TypedMatch, side: 0 | 1): Html {
  const { t } = vm.i18n
  const own = match.sides[side]
  const name = nameOf(own)
  const format = formatOf(vm.state.matches!)
  // Shows as many fields as the format asks for, and more if more ends are stored or typed, so
  // that no value goes without a field. With a format of 4 and 5 typed ends there are 5. At least
  // one is drawn.
  const count = Math.max(format.ends, own.ends.length, typed.ends[side].length, 1)
  // The entries of both sides are needed even for one score, as scoresOf weighs them together.
  const entries = entriesOf(typed)
  const total = sum(entries[side].ends)
  const isFixed = !vm.may(roundRobinOperations.saveMatchScore)
  const fixed = isFixed && html`disabled`
  // A value above the highest for an end is only marked here and refused in save. An empty field
  // counts as 0 in the comparison and is not marked.
  return html`
    <div class="pools-side ${own.winLose === 1 && 'is-winner'}">
      <span class="pools-side__name">${name}</span>
      <strong class="mw-num">${scoresOf(entries, format)[side]}${format.isOfSets && html` <small class="mw-muted">${t('finals.totalPts', { n: total }, '{n} pts')}</small>`}</strong>
      <span class="pools-ends">
        ${Array.from(
          { length: count },
          (_, end) =>
            html`<input class="mw-input" type="text" inputmode="numeric" pattern="[0-9]*" maxlength="3" name="end" data-side="${side}" value="${typed.ends[side][end]}" aria-label="${t('roundRobin.scoring.end', { name, n: end + 1 }, '{name}, end {n}')}" ${Number(typed.ends[side][end]) > format.mostAnEnd && html`aria-invalid="true"`} ${fixed} data-lock-write>`,
        )}
      </span>
    </div>`
}

/** Behind the ends of both teams, so that Tab goes from one card to the other. */
const renderStatus = (vm: RoundRobinViewModel, match: PoolMatch, typed: TypedMatch, side: 0 | 1): Html => html`
  <select class="mw-input pools-irm" name="irm" data-side="${side}" aria-label="${vm.i18n.t('roundRobin.scoring.irm', 'Status (IRM)')}: ${nameOf(match.sides[side])}" ${!vm.may(roundRobinOperations.saveMatchScore) && html`disabled`} data-lock-write>
    <option value="0">—</option>
    ${IRM_CODES.map((code) => html`<option value="${code}" ${code === typed.irm[side] && html`selected`}>${irmMark(code)}</option>`)}
  </select>`

/** What stands on the card of a match; it is drawn alone at each key. */
function renderCard(vm: RoundRobinViewModel, match: PoolMatch): Html {
  const { t } = vm.i18n
  // Undefined when nothing is typed. typedOf also drops a typed match once just that is stored, so
  // drawing the card is enough to turn it back to its stored state.
  const own = vm.typedOf(match)
  const typed = own ?? storedMatch(match)
  // Whoever types again while a save is on its way has a new unsaved match: the button then serves
  // that one and no longer shows the earlier save as busy.
  const isSaving = !own && vm.isSaving(match)
  const isSaved = !isSaving && shown.saved === pairKey(match)
  const hasOther = own !== undefined && isOvertaken(own, match)
  // The stored and the typed ends as text, for the line that sets them against each other when
  // somebody else was quicker.
  const [now, yours] = [storedMatch(match), typed].map(({ ends }) => endsText(ends))
  const note = html`
    <label class="mw-field">
      <span class="mw-visually-hidden">${t('roundRobin.scoring.note', 'Note')}</span>
      <input class="mw-input" name="notes" maxlength="${MOST_IN_NOTES}" value="${typed.notes}" placeholder="${t('roundRobin.scoring.notePlaceholder', 'Reason of the IRM, judge decision…')}" data-lock-write>
    </label>`
  // The note stands open once it has text or a status is set, otherwise it is folded away. take
  // reads its field at every key, so it has to be in the card in both cases.
  const isNoted = typed.notes !== '' || typed.irm.some(Boolean)
  // A problem reported by save goes before the general line on a conflict. The save button works
  // only while something is typed, and the button for keeping the other score drops what is typed.
  return html`
    <p class="mw-muted">${targetsOf(match.sides, vm)}</p>
    <div class="pools-sides">
      ${bothOf((side) => renderSide(vm, match, typed, side))}
      ${bothOf((side) => renderStatus(vm, match, typed, side))}
    </div>
    ${isUnfinished(vm.state.matches!, match) && html`<p><span class="mw-pill mw-pill--warning">${t('roundRobin.scoring.unfinished', 'Not finished: counts as it stands')}</span></p>`}
    ${isNoted ? note : foldOut({ id: `note-${matchKey(match)}`, title: t('roundRobin.scoring.note', 'Note') }, note)}
    ${(typed.problem || hasOther) && html`<p class="mw-field__error" role="alert">${typed.problem ?? t('shell.unsaved.conflict', { stored: now, own: yours }, 'Now: {stored} · Yours: {own}')}</p>`}
    ${
      vm.may(roundRobinOperations.saveMatchScore) &&
      html`
        <div class="mw-row">
          <button class="mw-btn ${own ? 'mw-btn--primary' : 'mw-btn--secondary'}" type="button" data-role="save-match" ${isSaving && html`aria-busy="true"`} ${!own && html`disabled`} data-lock-write>${t('roundRobin.scoring.save', 'Save score')}</button>
          ${(hasOther || typed.isRefused) && html`<button class="mw-btn mw-btn--ghost" type="button" data-drop-typed="${pairKey(match)}">${t('shell.unsaved.keepOther', 'Keep the other')}</button>`}
          <span class="mw-muted" role="status">${own ? t('scores.unsaved', 'not saved yet') : isSaved && t('roundRobin.scoring.scoreSaved', 'Score saved.')}</span>
        </div>`
    }`
}

function renderMatch(vm: RoundRobinViewModel, match: PoolMatch): Html {
  const { t } = vm.i18n
  const key = matchKey(match)
  if (isBye(match)) {
    // No team is found when both sides are byes, and the text then says so.
    const team = match.sides.find((side) => !side.isBye)
    const text = team
      ? `${nameOf(team)} · ${t('roundRobin.scoring.bye', 'Bye (automatic win)')}`
      : t('roundRobin.scoring.noTeams', 'Nobody stands in this match yet')
    // Carries no data-match, so Enter passes over it on the way from card to card.
    return html`<p class="pools-bye mw-muted" data-key="${key}">${text}</p>`
  }
  return html`
    <article class="pools-match" data-match="${key}" data-key="${key}" aria-label="${match.sides.map(nameOf).join(` ${t('roundRobin.scoring.vs', 'vs')} `)}">${renderCard(vm, match)}</article>`
}

function renderRound(vm: RoundRobinViewModel, round: number, matches: readonly PoolMatch[]): Html {
  // The first match gives date and time for the heading, as the matches of a round begin together.
  // A round without a date shows its name alone.
  const { date, time } = matches[0]!
  const when = date && `${writeDay(date, vm.i18n.getLocale())} ${time}`.trim()
  return html`
    <h3>${[roundLabel(round, vm.state.matches!, vm.i18n), when].filter(Boolean).join(' · ')}</h3>
    <div class="mw-grid pools-matches">${matches.map((match) => renderMatch(vm, match))}</div>`
}

/** What was typed where nobody sees it now: in another round, or for teams that no longer meet. */
function renderLeft(vm: RoundRobinViewModel, found: readonly PoolMatch[]) {
  const { t } = vm.i18n
  // A search hides matches just as the choice of a round does, so both lead here. includes
  // compares the objects themselves, which works because both lists come from the same state.
  const left = vm.allTyped().filter(({ match }) => !match || !found.includes(match))
  return left.map(({ pair, match, typed: { teams, ends } }) => {
    // As long as the two teams meet, the text names the round and a button leads there. Otherwise
    // it quotes the values, since no card is left to show them.
    const text = match
      ? `${roundLabel(match.round, vm.state.matches!, vm.i18n)} · ${teams}: ${t('scores.unsaved', 'not saved yet')}`
      : t(
          'roundRobin.scoring.gone',
          { teams, values: endsText(ends) },
          '{teams}: they no longer meet, since the groups have been drawn anew. Not saved: {values}',
        )
    return html`
      <div class="mw-alert mw-alert--warning pools-left" role="alert" data-key="left-${pair}">
        <p>${text}</p>
        <div class="mw-row">
          ${match && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-return="${matchKey(match)}">${t('results.unsaved.return', 'Go back to it')}</button>`}
          <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-drop-typed="${pair}">${t('roundRobin.setup.forget', 'Drop them')}</button>
        </div>
      </div>`
  })
}

/** Each match with its fields: on a phone beside the targets, or in the office. */
export function renderScoring(vm: RoundRobinViewModel): Html {
  const { t } = vm.i18n
  const { matches } = vm.state
  // Has to come first: what follows relies on there being matches.
  if (!matches?.matches.length) {
    return html`<p class="mw-card mw-muted">${t('roundRobin.scoring.notGenerated', 'No matches generated yet for this event - use "Save and generate the matches" in the Configuration tab.')}</p>`
  }
  // Asks for byes on both sides of every match. A single team in one of them is enough for the
  // list to be shown.
  if (matches.matches.every(({ sides }) => sides.every((side) => side.isBye))) {
    return html`<p class="mw-card mw-muted">${t('roundRobin.scoring.emptyPools', 'Nobody stands in these pools yet: choose their teams in the Configuration tab, and generate the matches.')}</p>`
  }
  const rounds = roundsOf(matches)
  // Must run before shown.query is read below, since it clears the search of the previous event.
  const round = shownRound(vm)
  // With rounds 1, 2 and 3, round 2 leads on to 3. Behind the last one the index finds nothing,
  // and with all rounds shown there is no next either; the button is left out in both cases.
  const next = round ? rounds[rounds.indexOf(round) + 1] : undefined
  const isMeant = searchFor(shown.query)
  // Teams can be found by name or code and also by target, which is what somebody standing on the
  // field has in view.
  const textOf = ({ sides }: PoolMatch) =>
    normalizeSearchText(sides.map(({ teamName, teamCode, target }) => `${teamName} ${teamCode} ${target}`).join(' '))
  const found = matches.matches.filter((match) => (!round || match.round === round) && isMeant(textOf(match)))
  // The matches are split by group first and by round within each, which matters once all rounds
  // are shown.
  return html`
    ${renderLeft(vm, found)}
    <div class="mw-toolbar">
      ${searchField(t('roundRobin.scoring.search', 'Team or target'), shown.query)}
      <select class="mw-input pools-rounds" name="shown-round" aria-label="${t('roundRobin.scoring.rounds', 'Rounds')}">
        <option value="0">${t('roundRobin.scoring.allRounds', 'All rounds')}</option>
        ${rounds.map((one) => html`<option value="${one}" ${one === round && html`selected`}>${roundLabel(one, matches, vm.i18n)}</option>`)}
      </select>
    </div>
    ${!found.length && html`<p class="mw-card mw-muted">${t('roundRobin.scoring.nothing', 'No match found.')}</p>`}
    ${[...groupBy(found, ({ group }) => group).values()].map(
      (own) => html`
        <section class="mw-card" data-key="${own[0]!.group}">
          <h2 class="mw-card__title">${t('roundRobin.scoring.groupLabel', { name: own[0]!.groupName }, 'Group {name}')}</h2>
          ${[...groupBy(own, ({ round }) => round)].map(([round, matches]) => renderRound(vm, round, matches))}
        </section>`,
    )}
    ${next && html`<button class="mw-btn mw-btn--secondary pools-add" type="button" data-next="${next}">${t('roundRobin.scoring.next', { round: roundLabel(next, matches, vm.i18n) }, 'Go on to {round}')}</button>`}`
}

export function bindScoring(content: HTMLElement, vm: RoundRobinViewModel) {
  const { i18n } = vm
  const { t } = i18n
  // Looks the match up in the current state each time, since reading again replaces the match
  // objects while a card may stay on the screen.
  const matchAround = (element: Element) => {
    const { match: key } = element.closest<HTMLElement>('[data-match]')!.dataset
    return vm.state.matches!.matches.find((match) => matchKey(match) === key)!
  }

  /** Takes up a match as it stands in its fields. */
  function take(field: Element) {
    const match = matchAround(field)
    const card = field.closest<HTMLElement>('[data-match]')!
    // querySelectorAll keeps the order of the document, so the position in the array is the number
    // of the end. Empty fields stay in as empty text.
    const ends = (side: number) =>
      [...card.querySelectorAll<HTMLInputElement>(`[name=end][data-side="${side}"]`)].map(({ value }) => value)
    const irm = [...card.querySelectorAll<HTMLSelectElement>('[name=irm]')].map(({ value }) => Number(value))
    // Comes from what is typed already, or from the stored match at the first key. `was` is sent
    // along when saving, so it has to stay the state from which the typing began.
    const { was, teams } = shownMatch(vm, match)
    const notes = card.querySelector<HTMLInputElement>('[name=notes]')!.value
    // Built without problem, isAsked and isRefused: any further input clears the last message, and
    // a low end is asked about again.
    vm.type(pairKey(match), { teams, ends: [ends(0), ends(1)], irm: irm as [number, number], notes, was })
    // vm.type draws nothing by itself. Only this card is redrawn, which spares the rest of the
    // list at each key.
    redraw(card, renderCard(vm, match))
  }

  async function save(element: HTMLElement) {
    const match = matchAround(element)
    // With nothing typed there is nothing to store, as when Enter is pressed in a match that
    // stands as stored.
    const typed = vm.typedOf(match)
    if (!typed) return
    // Writes a message into the typed match. It is read anew, because vm.saveMatch puts it away
    // while saving and somebody may have typed or dropped it since; without one there is nowhere
    // to put the message, and the screen is only drawn.
    const tell = (problem: string, change: Partial<TypedMatch> = {}) => {
      const left = vm.typedOf(match)
      if (left) vm.type(pairKey(match), { ...left, ...change, problem })
      vm.draw()
    }
    const { mostAnEnd, arrows } = vm.state.matches!
    if (typed.ends.flat().some((end) => Number(end) > mostAnEnd)) {
      return tell(t('roundRobin.scoring.tooMuch', { n: mostAnEnd }, 'An end has at most {n} points.'))
    }
    // A status such as a withdrawal explains missing ends, so gaps pass once one of the sides has
    // one.
    if (hasGap(typed) && !typed.irm.some(Boolean)) {
      return tell(
        t('roundRobin.scoring.oneSide', 'Enter every end of both teams, with 0 where nothing was hit, or a status.'),
      )
    }
    // An Enter before the second digit has passed all that follows on to the other team.
    const low = typed.ends.flat().find((end) => Number(end) > 0 && Number(end) < arrows)
    // With 6 arrows to an end, a 5 is asked about, while 0 and 6 pass. The question comes once:
    // isAsked is kept with the typed match and lets the second save through.
    if (low && !typed.isAsked) {
      hearOnce()
      const question = t('roundRobin.scoring.low', { n: low }, 'Only {n} in an end? Save again if that is right.')
      return tell(question, { isAsked: true })
    }
    try {
      await vm.saveMatch(match, typed, content)
      // Set only after the answer, so that the card does not say "saved" of a score that was
      // refused.
      shown.saved = pairKey(match)
      vm.draw()
    } catch (error) {
      // Only this refusal brings the stored score along. All others show their text and leave
      // `was` alone, so that the next try is measured against the same state.
      if (!isCoded(error, 'SCORE_CHANGED')) return tell(failureText(error, i18n))
      const { sides } = error.stored as MatchScore
      const values = endsText(sides.map(({ ends }) => ends))
      // The score of the other person becomes the new `was`, and saving again therefore replaces
      // it knowingly. The match numbers are added by position from the match at hand.
      tell(
        t(
          'roundRobin.scoring.changed',
          { values: values || '—' },
          'Somebody else has entered {values}. Save again to replace it.',
        ),
        { was: sides.map((side, index) => ({ ...side, matchNo: match.sides[index]!.matchNo })), isRefused: true },
      )
    }
  }

  selectOnClick(content, '[data-match] [name=end]')
  on(content, 'input', '[data-match] [name=end]', (field) => {
    // A French keyboard has its digits behind Shift.
    if (/\D/.test(field.value)) field.value = field.value.replace(/\D/g, '')
    // Has to follow the cleaning above, since take reads the values from the fields: "1a0" is
    // taken up as "10".
    take(field)
  })
  on(content, 'input', '[data-match] [name=notes]', take)
  on(content, 'change', '[data-match] [name=irm]', take)
  on(content, 'click', '[data-role=save-match]', save)
  /** Where Enter leads from an end: to that of the other team, then to the next one, as long as the match goes on. */
  function endBehind(field: HTMLInputElement) {
    const ends = [...field.closest('[data-match]')!.querySelectorAll<HTMLInputElement>('[name=end]')]
    const [one, other] = bothOf((side) => ends.filter(({ dataset }) => Number(dataset.side) === side))
    // The fields stand team by team in the document; here they are interleaved to first end, first
    // end of the other, second end and so on, the order in which the scores are called.
    const ordered = one.flatMap((end, index) => [end, other[index]!])
    const behind = ordered.slice(ordered.indexOf(field) + 1)
    // Judged only from a field of the second team, for only there is the end complete for both.
    const isDecided =
      field.dataset.side === '1' && isOver(entriesOf(shownMatch(vm, matchAround(field))), formatOf(vm.state.matches!))
    // If a match of five ends is decided after the third, Enter stops there as long as the fourth
    // and fifth are empty. Where one of them is filled, it goes on to the next field. After the
    // very last field behind is empty and gives undefined as well.
    return isDecided && behind.every(({ value }) => !value) ? undefined : behind[0]
  }

  on(content, 'keydown', '[data-match] [name=end]', (field, { key, repeat }) => {
    // Behind an end that an Enter too many leaves out, all that follows would be the other team's.
    if (key !== 'Enter' || repeat || !field.value) return
    const behind = endBehind(field)
    // Within a match Enter only moves on; the save below is reached from its last end.
    if (behind) return typeIn(behind)
    // Not awaited on purpose: the checks run before the first await, so a problem they find is
    // there on the next line and keeps the cursor in this card. If they pass, vm.saveMatch has
    // already put the typed match away and the way is free.
    save(field)
    if (vm.typedOf(matchAround(field))?.problem) return
    // The next match can be typed while this one is on its way.
    const cards = [...content.querySelectorAll('[data-match]')]
    // Cards come in the order of the screen, across the groups. Behind the last one there is no
    // next card to type in.
    const next = cards[cards.indexOf(field.closest('[data-match]')!) + 1]
    typeIn(next?.querySelector<HTMLInputElement>('[name=end]'))
  })
  on(content, 'input', '[data-role=search]', ({ value }) => {
    shown.query = value
    vm.draw()
  })
  on(content, 'change', '[name=shown-round]', ({ value }) => {
    shown.round = Number(value)
    vm.draw()
  })
  on(content, 'click', '[data-drop-typed]', ({ dataset }) => {
    // The key is that of the pair of teams, not of the place on the screen, so it also fits what
    // was typed for teams that no longer meet.
    vm.type(dataset.dropTyped!, undefined)
    vm.draw()
  })
  on(content, 'click', '[data-return]', ({ dataset }) => {
    const match = vm.state.matches!.matches.find((match) => matchKey(match) === dataset.return)!
    // The search is cleared too, or it could still hide the match that is to be shown.
    Object.assign(shown, { round: match.round, query: '' })
    vm.draw()
    // Works only after the draw, as the card was not on the screen before.
    typeIn(content.querySelector<HTMLInputElement>(`[data-match="${matchKey(match)}"] [name=end]`))
  })
  on(content, 'click', '[data-next]', ({ dataset }) => {
    shown.round = Number(dataset.next)
    vm.draw()
    // The button stands below the last match, so the new round would otherwise open at its end.
    content.scrollIntoView()
  })
}
