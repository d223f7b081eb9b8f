/*
 * Runs the form dialog in which a named team of the shown event is composed or changed. openTeam
 * works out the stored members and the archers on offer, then gives openFormDialog a draw
 * function, the listeners and the save step. Its closures share the search text, whether the code
 * was typed, the form itself and the last known stored team. Each draw runs the checks on the
 * current values, and saving runs them again before anything is sent. When somebody else has
 * changed the team meanwhile, their values are merged into the form and the user has to save once
 * more.
 */
import removeIcon from 'lucide-static/icons/x.svg?raw'
import { folded } from '../../core/db/folded'
import { phaseNamed } from '../../core/engine/locks/locks'
import { archerName, categoryCode } from '../../core/engine/names'
import { checkTeam, type TeamCheck } from '../../core/engine/teams/team-checks'
import {
  clubName,
  eventGroups,
  groupOf,
  isShooting,
  suggestTeamCode,
  type TeamArcher,
} from '../../core/engine/teams/team-formation'
import { teamOperations } from '../../core/engine/teams/teams.operations'
import { isCoded } from '../../core/errors'
import { on } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { searchField } from '../../core/ui/search-field'
import { checkText, compositionText } from './team-texts'
import type { TeamsViewModel } from './teams.vm'

interface Values {
  name: string
  code: string
  /** The ids of the chosen archers, as their boxes have them. */
  members: string[]
}

/** The mode of an event in which everybody counts for the own club. */
const BY_CLUB = 1

/**
 * Checkboxes hold ids as strings while the proposal needs numbers: ['12', '7'] becomes [12, 7].
 */
const numbersIn = (texts: readonly string[]) => texts.map(Number)

/** Composes a named team of the event that is shown, or changes one. */
export function openTeam(vm: TeamsViewModel, teamId = 0) {
  const { i18n, toastService } = vm
  const { t } = i18n
  // Expects the view model to have an event to show; with no events at all this would be undefined
  // and the next reads would fail.
  const event = vm.shown()!
  // The archers on offer come from the rows as they are at opening, whereas check reads
  // vm.state.rows anew each time.
  const { rows } = vm.state
  const clubs = new Map(rows.countries.map((club) => [club.CoId, club]))
  const groups = eventGroups(event.code, rows.eventClasses)
  const own = clubs.get(teamId)
  // Members are the entries whose field for this event holds the team's id and who fit one of its
  // groups. With teamId 0 the filter lets nobody through, so a new team starts empty. The
  // comparator sorts by number, giving 9 before 10.
  const before = rows.entries
    .filter((entry) => teamId && event.field && entry[event.field] === teamId && groupOf(entry, groups))
    .map(({ EnId }) => EnId)
    .sort((one, other) => one - other)
  /** The team as it is stored, as far as its user knows. */
  let seen: Values = {
    name: own?.CoNameComplete.trim() || own?.CoName.trim() || '',
    code: own?.CoCode.trim() ?? '',
    members: before.map(String),
  }

  // Present members stay on offer even if they no longer shoot or fit a group; otherwise they
  // would have no box to untick. The search text is folded once here, from name, EnCode and club,
  // and compared with the folded query later.
  const offered = rows.entries
    .filter((entry) => before.includes(entry.EnId) || (isShooting(entry) && groupOf(entry, groups)))
    .map((entry) => ({
      entry,
      text: folded(`${archerName(entry)} ${entry.EnCode} ${clubs.get(entry.EnCountry)?.CoName}`),
    }))
  // Kept outside the form values, so searching never alters what is saved.
  let query = ''
  // An existing team counts as having a typed code, so renaming it leaves its code alone.
  let isCodeTyped = Boolean(teamId)
  // Set by fields at each draw; takeUp and the input listener write to it and therefore need a
  // draw to have happened first.
  let form: Form<Values>
  let element: Element

  // For a new team the spread of 0 adds nothing, so neither teamId nor was is sent. For an
  // existing one, was carries the stored state that the user's changes started from.
  const proposal = ({ name, code, members }: Values) => ({
    event: event.code,
    ...(teamId && { teamId, was: { ...seen, members: numbersIn(seen.members) } }),
    name,
    code,
    members: numbersIn(members),
  })

  /** Shows what somebody else has stored where its user has changed nothing. */
  function takeUp(stored: Values) {
    // Merges field by field against seen: if seen and the form both say "Reds" and the stored name
    // is "Blues", the form takes "Blues"; if the user had typed "Greens", that stays. The
    // comparisons have to come before seen is replaced, or they would test against the wrong
    // state.
    const { name, code, members } = form.values
    if (name === seen.name) form.values.name = stored.name
    if (code === seen.code) form.values.code = stored.code
    // Sorted copies are compared because ticking order carries no meaning: ['7', '12'] and ['12',
    // '7'] both join to "12,7".
    if (members.toSorted().join() === seen.members.toSorted().join()) form.values.members = stored.members
    seen = stored
  }

  function otherTeam(entry: TeamArcher) {
    // Gives a name only if the event's field points to a known club or team other than the
    // archer's own club and the team being edited. Otherwise the result is falsy and the pill is
    // left out.
    const other = event.field ? entry[event.field] : 0
    const club = other !== entry.EnCountry && other !== teamId && clubs.get(other)
    return club && clubName(club)
  }

  function renderArcher({ entry, text }: (typeof offered)[number], chosen: readonly string[]): Html {
    const id = String(entry.EnId)
    const other = otherTeam(entry)
    // A row that misses the search is hidden, not left out, so its ticked box remains in the form
    // and can still be clicked by the chip that removes the archer.
    return html`
      <label class="mw-check team-archer" data-key="${id}" ${!text.includes(folded(query)) && html`hidden`}>
        <input type="checkbox" name="members" value="${id}" ${chosen.includes(id) && html`checked`} data-lock-write>
        <span class="mw-list__text">
          <span class="mw-list__title">${archerName(entry)}</span>
          <span class="mw-list__note">${[categoryCode(entry), clubs.get(entry.EnCountry)?.CoName.trim()].filter(Boolean).join(' · ')}</span>
          ${other && html`<span class="mw-pill team-archer__other">${t('teams.inTeam', { team: other }, 'In « {team} »')}</span>`}
        </span>
        <span class="mw-num">${entry.QuScore || '—'}</span>
      </label>`
  }

  /** Who is in the team, whatever the list is searched for. */
  function renderChosen(chosen: readonly string[]): Html {
    const remove = t('common.remove', 'Remove')
    // Chips follow the order of the offered list, not the order of ticking, and data-drop names
    // the box that a click has to untick.
    return html`
      <ul class="mw-row" aria-label="${t('teams.chosen', 'Archers of the team')}">
        ${offered
          .filter(({ entry }) => chosen.includes(String(entry.EnId)))
          .map(
            ({ entry }) =>
              html`<li data-key="${entry.EnId}"><button class="mw-chip" type="button" data-drop="${entry.EnId}" aria-label="${remove}: ${archerName(entry)}" data-lock-write>${archerName(entry)}${icon(removeIcon)}</button></li>`,
          )}
      </ul>`
  }

  /**
   * What speaks against the team. Another event that would take it over as well, and has no named teams so far, goes on by
   * club instead of standing in its way.
   */
  function check(values: Values) {
    const { errors, warnings } = checkTeam(vm.state.rows, proposal(values))
    // Changing another event's mode needs its own right and falls under the tournamentData phase,
    // not the participant phase that locks this dialog.
    const mayChange = vm.may(teamOperations.setMode) && !lockedPhase(vm.tournamentId, phaseNamed('tournamentData'))
    // An event qualifies if an error names it and none of its teams is named. With one named team
    // in it, the error stays and blocks saving.
    const toClub = vm.state.events.filter(
      ({ code, teams }) => mayChange && errors.some(({ other }) => other === code) && !teams.some(({ named }) => named),
    )
    // Errors about events that will switch to club mode are dropped here, which is why save has to
    // make those switches before it stores the team.
    return { errors: errors.filter(({ other }) => !toClub.some(({ code }) => code === other)), warnings, toClub }
  }

  function renderChecks(values: Values): Html {
    const { errors, warnings, toClub } = check(values)
    const line = (tone: string, text: string) => html`<li class="mw-alert mw-alert--${tone}">${text}</li>`
    // What is still to be given is no mistake.
    const isOpen = ({ code }: TeamCheck) =>
      code === 'NAME' || code === 'EMPTY' || (code === 'CODE_FORMAT' && !values.code.trim())
    // The success line needs both lists to be empty; a notice about an event going by club may
    // stand beside it.
    return html`
      <section class="team-checks" aria-live="polite">
        <h3 class="mw-field__label">${t('teams.checks', 'Checks')}</h3>
        <ul class="mw-stack">
          ${errors.map((check) => line(isOpen(check) ? 'info' : 'danger', checkText(check, i18n)))}
          ${warnings.map((check) => line('warning', checkText(check, i18n)))}
          ${toClub.map(({ name }) => line('info', t('teams.check.byClub', { event: name }, 'The teams of « {event} » stay those of the clubs.')))}
          ${!errors.length && !warnings.length && line('success', t('teams.check.ok', 'Composition in line with the event.'))}
        </ul>
      </section>`
  }

  function fields(drawn: Form<Values>): Html {
    form = drawn
    const { members } = form.values
    // Rows are merely hidden, so the list itself never shows that nothing matched; this decides
    // whether the message appears.
    const isFound = offered.some(({ text }) => text.includes(folded(query)))
    return html`
      <div class="team-fields">
        <div class="mw-stack">
          ${textField(form, 'name', t('teams.name', 'Team name'), { attributes: html`maxlength="80" data-lock-write` })}
          ${textField(form, 'code', t('teams.code', 'Code (on rankings)'), { attributes: html`maxlength="10" autocapitalize="characters" data-lock-write` })}
          ${members.length > 0 && renderChosen(members)}
          ${renderChecks(form.values)}
        </div>
        <fieldset class="team-choice">
          <legend class="mw-field__label">${t('teams.admitted', { rule: compositionText(groups, i18n) }, 'Archers admitted in this event: {rule}')}</legend>
          ${searchField(t('teams.search', 'Search'), query, t('teams.searchHint', 'Name, licence or club'))}
          <div class="team-archers">
            ${offered.map((one) => renderArcher(one, members))}
            ${!isFound && html`<p class="mw-muted">${t('teams.nobody', 'No archer found.')}</p>`}
          </div>
        </fieldset>
      </div>`
  }

  // The form gets a copy of seen, so that assigning a new name, code or member list to its values
  // leaves the state used for comparison untouched.
  return openFormDialog<Values, void>({
    i18n,
    title: teamId ? t('teams.editTitle', 'Edit the team') : t('teams.createTitle', 'New team'),
    lock: { i18n, tournamentId: vm.tournamentId, phase: phaseNamed('participant') },
    values: { ...seen },
    fields,
    saveLabel: teamId ? t('teams.save', 'Save the team') : t('teams.createSubmit', 'Create the team'),
    listen(dialog, draw) {
      element = dialog
      // Draws again when the view model changes, so the checks follow rows that arrive while the
      // dialog is open.
      vm.onChange(dialog, draw)
      on(dialog, 'input', '[data-role=search]', ({ value }) => {
        query = value
        draw()
      })
      // Clicks the archer's own box instead of editing the values, so a chip and a box take the
      // same path. Both are drawn from the offered list, so the box exists.
      on(dialog, 'click', '[data-drop]', ({ dataset }) =>
        dialog.querySelector<HTMLInputElement>(`[name=members][value="${dataset.drop}"]`)!.click(),
      )
      // The code follows the name until the user types a code; from then on isCodeTyped stays
      // true, even if the code is emptied again.
      on(dialog, 'input', '[name=name], [name=code]', ({ name, value }) => {
        Object.assign(form.values, { [name]: value })
        if (name === 'code') isCodeTyped = true
        else if (!isCodeTyped) form.values.code = suggestTeamCode(value, rows.countries, teamId)
        draw()
      })
    },
    async save(values) {
      // Checked anew, since the rows may have changed since the last draw; any remaining error
      // stops the save before a mode is touched.
      const { errors, toClub } = check(values)
      if (errors.length) throw new Error(errors.map((check) => checkText(check, i18n)).join(' '))
      // One after the other and before the team itself; if one of them fails, the team is not
      // sent.
      for (const other of toClub) await vm.saveService.isStored(vm.setMode(other, BY_CLUB, element))
      try {
        // A falsy answer means that the team is not stored yet, so no success is announced.
        if (await vm.saveTeam(proposal(values), element)) toastService.success(t('teams.saved', 'Team saved.'))
      } catch (error) {
        if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
        // The stored state may name just some of the fields; those that are missing keep their
        // value from seen. Ids are turned into strings to match the boxes.
        const { members = seen.members, ...names } = error.stored as Partial<Values>
        takeUp({ ...seen, ...names, members: members.map(String) })
        // Still thrown after the merge, so that nothing is replaced without a second save. By then
        // seen holds the stored state, and the next proposal sends it as was.
        throw new Error(t('teams.changed', 'Somebody else has changed this meanwhile. Save again to replace it.'))
      }
    },
  })
}
