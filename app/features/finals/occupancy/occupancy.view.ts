/*
 * Draws the schedule of all finals matches, one round at a time, and lets targets, days and times
 * be edited in the table. Edits go into a draft per competition, which is laid over the stored
 * matches on each draw; handlers change the draft and then call vm.draw(). Saving sends the
 * changed matches with the values they replaced, then refreshes. A conflict keeps what was typed
 * but bases it on the newly loaded values, so the user can save again.
 */
import { groupBy } from '../../../core/collections'
import { numberInRound } from '../../../core/engine/finals/bracket'
import { resolveFinalsPhaseTitle } from '../../../core/engine/finals/finals-schedule'
import { operations } from '../../../core/engine/operations/domains'
import { isCoded } from '../../../core/errors'
import { failureText } from '../../../core/i18n/failures'
import { find, on } from '../../../core/ui/dom'
import { emptyState } from '../../../core/ui/empty-state'
import { problemOf } from '../../../core/ui/form/check-fields'
import { dayInput, timeInput } from '../../../core/ui/form/fields'
import { valueIn } from '../../../core/ui/form/read-fields'
import { type Html, html } from '../../../core/ui/html'
import { renderIcon } from '../../../core/ui/icons/icons'
import type { FinalsViewModel } from '../finals.vm'
import { isDayMeant } from '../set-up/competition-days'
import { changedText } from '../set-up/store-change'
import {
  changedRows,
  doubledMatches,
  isBye,
  isPlanned,
  type Moment,
  momentOf,
  type PlannedMatch,
  plannedMatches,
  type TypedMoment,
  typeMoment,
} from './occupancy'

interface Draft {
  /**
   * By the key of the match. An entry exists only while it differs from what was stored, so the
   * size of the map is the number of changed matches.
   */
  typed: Map<string, TypedMoment>
  /** The round that is shown; without one, the first. */
  phase?: number
  /**
   * Marks the save button as busy; it does not disable it.
   */
  isSaving?: boolean
  problem?: string
  /** The field that it is about, if it is about one. */
  wrong?: { key: string; name: keyof Moment }
}

/** What is typed and not stored yet outlives the screen, by competition. */
const drafts = new Map<number, Draft>()

/**
 * A new draft is put into the map at once, so that later calls for the same competition get the
 * same object and changes made to it are kept.
 */
function draftOf({ tournamentId }: FinalsViewModel): Draft {
  const draft = drafts.get(tournamentId) ?? { typed: new Map() }
  drafts.set(tournamentId, draft)
  return draft
}

// Drafts live in memory and would be lost with the page, so the browser is made to ask first while
// any competition, not just the open one, has unsaved changes.
window.addEventListener('beforeunload', (event) => {
  if ([...drafts.values()].some(({ typed }) => typed.size)) event.preventDefault()
})

/** `wrong` names the fields that are marked. */
function renderMatch(vm: FinalsViewModel, match: PlannedMatch, wrong: readonly unknown[], typed?: TypedMoment): Html {
  const { t } = vm.i18n
  const { targetCount } = vm.state.occupancy!
  // Typed values win over stored ones field by field: with only a time typed, target and day still
  // come from the match. An emptied field counts as typed and shows empty.
  const { target, date, time } = { ...momentOf(match), ...typed }
  // An empty side reads "bye" when it is to stay empty or when one of the sides has already won;
  // otherwise somebody is still to come. A side without a listed name falls back to its code and
  // then to its id, as in "#12".
  const nameOf = (side: PlannedMatch['sides'][number]) => {
    if (side?.participantId) return side.listedName || side.participantCode || `#${side.participantId}`
    const isEmpty = side?.staysEmpty || match.sides.some((other) => other?.winLose === 1)
    return isEmpty ? t('finals.bye', 'bye') : t('finals.tbd', 'to be decided')
  }
  const opponents = match.sides.map(nameOf).join(' – ')
  const number = numberInRound(match.matchNo)
  // Until somebody stands in them, its number alone tells a match from the others of the event.
  const name = match.sides.some((side) => side?.participantId)
    ? opponents
    : [`${t('finals.setup.match', 'Match')} ${number}`, isBye(match) && t('finals.bye', 'bye')]
        .filter(Boolean)
        .join(' · ')
  const labels = {
    target: t('finals.schedule.target', 'Target'),
    date: t('finals.schedule.date', 'Date'),
    time: t('finals.schedule.time', 'Time'),
  }
  // Shared by the three inputs of a row. The role in data-moment is what the change handler reads
  // to know which value was edited, so it must stay a key of Moment.
  const attributesOf = (role: keyof Moment) => html`
    data-moment="${role}" ${wrong.includes(role) && html`aria-invalid="true"`} aria-label="${labels[role]}: ${match.label}, ${name}" ${!vm.may(operations.finals.saveSchedule) && html`disabled`} data-lock-write`
  const locale = vm.i18n.getLocale()
  return html`
    <tr data-key="${match.key}" data-planned="${match.key}" ${typed && html`class="is-changed"`}>
      <th scope="row" title="${opponents}">${name}</th>
      <td data-label="${t('finals.schedule.event', 'Event')}">${match.label}</td>
      <td data-label="${labels.target}">
        <span class="finals-target">
          <input class="mw-input" inputmode="numeric" maxlength="3" placeholder="1–${targetCount}" value="${target}" autocomplete="off" ${attributesOf('target')}>
          <span class="mw-muted">${!typed?.target && match.otherTarget && `+ ${match.otherTarget}`}</span>
        </span>
      </td>
      <td data-label="${labels.date}">${dayInput({ locale, value: date, attributes: attributesOf('date') })}</td>
      <td data-label="${labels.time}">${timeInput({ locale, value: time, attributes: attributesOf('time') })}</td>
    </tr>`
}

/** Where and when all matches of the competition are shot, round by round. */
export function renderOccupancy(vm: FinalsViewModel): Html {
  const { t } = vm.i18n
  const { occupancy } = vm.state
  // The occupancy is not loaded yet; this differs from a loaded one without matches, which gets
  // the empty state below.
  if (!occupancy) return html`<p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p>`
  const matches = plannedMatches(occupancy)
  const rounds = groupBy(matches, ({ phase }) => phase)
  if (!rounds.size) {
    return emptyState({
      icon: renderIcon('finals'),
      title: t(
        'finals.schedule.empty',
        'No event has finals yet: choose who goes through, and the matches appear here.',
      ),
      action: html`<button class="mw-btn mw-btn--primary" type="button" data-tab="brackets">${t('finals.tabs.brackets', 'Individual brackets')}</button>`,
    })
  }
  const draft = draftOf(vm)
  // Higher phase numbers come first, so 4 stands before 2 in the bar and is the round shown at the
  // start.
  const phases = [...rounds.keys()].sort((a, b) => b - a)
  // The remembered round may be unset or no longer among the matches; the first one then takes its
  // place. There is at least one, since an empty set of rounds has returned above.
  const phase = phases.find((phase) => phase === draft.phase) ?? phases[0]!
  const changes = draft.typed.size
  // Worked out from the stored schedule; typed values play no part in it.
  const doubled = doubledMatches(matches, occupancy)
  // What is typed for a match has no place on its target yet.
  const isDoubled = ({ key }: PlannedMatch) => doubled.has(key) && !draft.typed.has(key)
  // Entries that do not apply are false or undefined, which match no field name. The name of the
  // wrong field can be read after the comparison because a match always has a key, so equal keys
  // mean that draft.wrong is set.
  const wrongIn = (match: PlannedMatch) => [
    isDoubled(match) && 'target',
    match.key === draft.wrong?.key && draft.wrong.name,
  ]
  const clash = t('finals.setup.clash', 'Targets in red are used twice at the same time.')
  return html`
    <section class="mw-card mw-card--flush finals-occupancy">
      <nav class="mw-row finals-occupancy__bar" aria-label="${t('finals.rounds', 'Rounds')}">
        ${phases.map((each) => {
          const left = rounds.get(each)!.filter((match) => !isBye(match) && !isPlanned(match)).length
          const hasDoubled = rounds.get(each)!.some(isDoubled)
          return html`
            <button class="mw-chip" type="button" data-occupied="${each}" ${each === phase && html`aria-current="true"`}>
              ${resolveFinalsPhaseTitle(each, t)}
              ${left > 0 && html`<span class="mw-pill" title="${t('finals.schedule.left', 'Without a target, a day or a time')}">${left}</span>`}
              ${hasDoubled && html`<span class="mw-pill mw-pill--danger" title="${clash}">!</span>`}
              ${!left && !hasDoubled && html`<span aria-label="${t('finals.schedule.planned', 'Planned')}">✓</span>`}
            </button>`
        })}
      </nav>
      ${rounds.get(phase)!.some(isDoubled) && html`<p class="mw-field__error finals-occupancy__bar">${clash}</p>`}
      <div class="mw-frame mw-frame--cards">
        <table class="mw-table">
          <thead>
            <tr>
              <th scope="col">${t('finals.setup.match', 'Match')}</th>
              <th scope="col">${t('finals.schedule.event', 'Event')}</th>
              <th scope="col">${t('finals.schedule.target', 'Target')}</th>
              <th scope="col">${t('finals.schedule.date', 'Date')}</th>
              <th scope="col">${t('finals.schedule.time', 'Time')}</th>
            </tr>
          </thead>
          <tbody>${rounds.get(phase)!.map((match) => renderMatch(vm, match, wrongIn(match), draft.typed.get(match.key)))}</tbody>
        </table>
      </div>
      <div class="mw-row finals-occupancy__foot">
        <span role="status">${draft.problem ? html`<span class="mw-field__error">${draft.problem}</span>` : changes > 0 && t('finals.schedule.changes', { n: changes }, 'Matches changed: {n}')}</span>
        ${changes > 0 && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="drop-moments">${t('finals.schedule.drop', 'Drop them')}</button>`}
        <button class="mw-btn mw-btn--primary" type="button" data-role="save-moments" ${!changes && html`disabled`} ${draft.isSaving && html`aria-busy="true"`} data-lock-write>${t('finals.actions.save', 'Save')}</button>
      </div>
    </section>`
}

/**
 * Connects the controls of the table to the draft and to saving. The listeners look up the draft,
 * and the matches where they need them, when an event occurs rather than once at binding.
 */
export function bindOccupancy(screen: HTMLElement, vm: FinalsViewModel) {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  // Built anew on each call, because a refresh may change the state; a list kept from before would
  // carry old values.
  const matches = () => plannedMatches(vm.state.occupancy!)

  on(screen, 'click', '[data-occupied]', ({ dataset }) => {
    draftOf(vm).phase = Number(dataset.occupied)
    vm.draw()
  })

  /** Why a match cannot begin on a target; its opponents may take two. */
  function targetProblem(value: string, { targets }: PlannedMatch) {
    // An empty target is allowed: it takes the match off its place.
    if (!value) return ''
    const most = vm.state.occupancy!.targetCount
    // Anything but plain digits becomes 0 and so fails the range check in the next line, which
    // spares a message of its own.
    const target = /^\d+$/.test(value) ? Number(value) : 0
    if (target < 1 || target > most) return t('finals.schedule.badTarget', { n: most }, 'Targets go from 1 to {n}.')
    // The match takes consecutive targets from the typed one on. With 24 targets and a match that
    // needs 2, starting on 23 ends on 24 and is fine, while 24 would end on 25 and is refused.
    const last = target + targets - 1
    return last > most
      ? t('finals.schedule.noOpponent', { n: last }, 'The opponent would shoot on target {n}, which does not exist.')
      : ''
  }

  // Checks a single field as soon as it is changed. A value with a problem is not taken into the
  // draft; the problem and the field it concerns are noted there instead, for the next draw. A
  // valid value clears an earlier problem, even one about another field.
  on(screen, 'change', '[data-moment]', async (field) => {
    const { planned } = field.closest<HTMLElement>('[data-planned]')!.dataset
    const draft = draftOf(vm)
    const match = matches().find(({ key }) => key === planned)!
    const name = field.dataset.moment as keyof Moment
    const value = (valueIn(field, i18n.getLocale()) ?? '') as string
    draft.problem = (name === 'target' && targetProblem(value, match)) || problemOf(field, i18n) || undefined
    draft.wrong = draft.problem ? { key: match.key, name } : undefined
    // A day is taken only after isDayMeant agrees. If it does not, the field goes back to the
    // value it was drawn with and the draft keeps what it had.
    if (name === 'date' && !draft.problem && !(await isDayMeant(vm, value))) field.value = field.defaultValue
    else if (!draft.problem) {
      // Leading zeros are removed so that "012" equals a stored "12" and counts as no change.
      typeMoment(draft.typed, match, { [name]: name === 'target' && value ? String(Number(value)) : value })
    }
    vm.draw()
  })
  on(screen, 'click', '[data-role=drop-moments]', () => {
    // This removes the whole draft, so the chosen round and any problem go with the typed values
    // and the first round is shown again.
    drafts.delete(tournamentId)
    vm.draw()
  })
  on(screen, 'click', '[data-role=save-moments]', async () => {
    const draft = draftOf(vm)
    // A copy of the map, sharing its entries. typeMoment puts a new object in place of an entry
    // instead of altering it, so after saving, an entry that is still the same object was not
    // edited meanwhile and can be removed.
    const sent = new Map(draft.typed)
    const rows = changedRows(matches(), sent)
    Object.assign(draft, { isSaving: true, problem: undefined, wrong: undefined })
    vm.draw()
    const saving = vm.saveService.save('finals', 'saveSchedule', [tournamentId, { rows }], {
      label: t('finals.tabs.schedule', 'Field occupancy'),
      shownIn: find(screen, 'save-moments'),
    })
    try {
      // Sent entries leave the draft whichever way this resolves; only the success message depends
      // on it. A failure throws and leaves them in place.
      const isStored = await vm.saveService.isStored(saving)
      // What was typed meanwhile stays.
      for (const [key, typed] of sent) if (draft.typed.get(key) === typed) draft.typed.delete(key)
      if (isStored) vm.toastService.success(t('finals.schedule.saved', 'Schedule saved.'))
      await vm.refresh()
    } catch (error) {
      // Must come before the conflict is handled, since matches() below reads the state that this
      // refresh brings up to date.
      await vm.refresh()
      draft.problem = failureText(error, i18n)
      if (isCoded(error, 'CHANGED_MEANWHILE')) {
        draft.problem = changedText(i18n)
        // Other people's changes are taken as the new starting point while the typed values stay.
        // If target 12 was changed to 13 elsewhere and 14 is typed here, the next save sends 14
        // with 13 as what stood there. Keeping 12 would make it conflict again. Matches that are
        // gone lose their entry.
        const now = new Map(matches().map((match) => [match.key, match]))
        for (const [key, typed] of draft.typed) {
          const match = now.get(key)
          if (match) draft.typed.set(key, { ...typed, was: momentOf(match) })
          else draft.typed.delete(key)
        }
      }
    } finally {
      // Also reached when the refresh in the error branch fails, so the button does not stay busy.
      draft.isSaving = false
      vm.draw()
    }
  })
}
