/*
 * Opens a dialog that shows the archers of a qualified team and replaces one of them from a given
 * time. Drawing, listeners and `save` share `team`, `lineup` and `change`: choosing a team reads
 * its line-up, `begin` starts a change on it, and the listeners fill that in. After a substitution
 * `save` reads the line-up again, ready for the next one. After a refusal it reads as well, and
 * keeps the choice if it is still possible.
 */
import { localDay } from '../../../core/days'
import { localSqlDateTime } from '../../../core/db/date-time'
import type { BracketDetail } from '../../../core/engine/finals/bracket-detail'
import { displayName, membersLine } from '../../../core/engine/finals/entrant-names'
import type { Lineup } from '../../../core/engine/finals/set-up/lineups.store'
import { phaseNamed } from '../../../core/engine/locks/locks'
import { on } from '../../../core/ui/dom'
import { problemOf } from '../../../core/ui/form/check-fields'
import { dayInput, timeInput } from '../../../core/ui/form/fields'
import type { Form } from '../../../core/ui/form/form'
import { valueIn } from '../../../core/ui/form/read-fields'
import { type Html, html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { FinalsViewModel } from '../finals.vm'
import { storeChange } from './store-change'

/** Shows who shoots for each qualified team, and lets archers of the same club come in for others. */
export async function openLineups(vm: FinalsViewModel, { event, entrants }: BracketDetail) {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  const locale = i18n.getLocale()
  // A first rank of 0 counts as 1. With a first rank of 5 and 4 qualified teams, the filter below
  // keeps ranks 5 to 8.
  const first = event.EvFirstQualified || 1
  const teams = entrants.filter(({ rank }) => rank >= first && rank < first + event.EvNumQualified)
  const readLineup = (key: number) => vm.repositories.create('teamBrackets').lineup(tournamentId, event.EvCode, key)

  // Where no team qualifies, this and the line-up stay undefined: no archers are drawn, and `save`
  // refuses.
  let team = teams[0]
  let lineup = team && (await readLineup(team.id))
  /** The archers who change places, 0 for nobody yet, and since when; empty for now. */
  let change = { out: 0, in: 0, day: '', time: '' }
  // Starts over on a line-up that was just read: its first member is proposed to leave and nobody
  // to come in. The archers chosen before may not belong to it.
  const begin = (read: Lineup) => {
    lineup = read
    change = { out: read.members[0]?.id ?? 0, in: 0, day: '', time: '' }
  }
  if (lineup) begin(lineup)
  let dialog: Element
  let form: Form<object>

  /** Who may take the place of an archer: in a mixed team, only those of his category. */
  function candidatesFor({ members, candidates }: Lineup) {
    // Where either side has no group, nobody is held back. The result depends on `change.out`, so
    // it has to be found again when somebody else is to leave.
    const group = members.find(({ id }) => id === change.out)?.group
    return candidates.filter((candidate) => !group || !candidate.group || candidate.group === group)
  }

  function renderSubstitution(lineup: Lineup): Html {
    if (!lineup.candidates.length) {
      return html`<p class="mw-muted">${t('finals.setup.noSubstitute', 'No other archer of this club can join the team.')}</p>`
    }
    const choice = (role: 'out' | 'in', label: string, archers: readonly { id: number; name: string }[]) => html`
      <label class="mw-field">
        <span class="mw-field__label">${label}</span>
        <select class="mw-input" data-role="${role}" data-lock-write>
          ${archers.map(({ id, name }) => html`<option value="${id}" ${id === change[role] && html`selected`}>${name}</option>`)}
        </select>
      </label>`
    // The entry with id 0 stands for nobody. It matches the initial `change.in`, and `save`
    // refuses it.
    return html`
      <div class="mw-fields">
        ${choice('out', t('finals.setup.out', 'Leaves'), lineup.members)}
        ${choice('in', t('finals.setup.in', 'Comes in'), [{ id: 0, name: '—' }, ...candidatesFor(lineup)])}
        <div class="mw-field" role="group" aria-labelledby="lineup-from">
          <span class="mw-field__label" id="lineup-from">${t('finals.setup.from', 'From')}</span>
          <span class="mw-moments">
            ${dayInput({ locale, value: change.day, attributes: html`data-role="day" aria-label="${t('finals.setup.date', 'Date')}" data-lock-write` })}
            ${timeInput({ locale, value: change.time, attributes: html`data-role="time" aria-label="${t('finals.setup.time', 'Time')}" data-lock-write` })}
          </span>
          <span class="mw-field__hint">${t('finals.setup.fromHint', 'Empty: from now on')}</span>
        </div>
      </div>`
  }

  const renderLineup = (lineup: Lineup) => html`
    <ol class="mw-list finals-lineup">
      ${lineup.members.map(
        ({ id, order, name, code }) => html`
          <li class="mw-list__item" data-key="${id}">
            <span class="mw-num">${order}</span>
            <span class="mw-list__text"><span class="mw-list__title">${name}</span><span class="mw-list__note">${code}</span></span>
          </li>`,
      )}
    </ol>
    ${renderSubstitution(lineup)}
    ${
      lineup.log.length > 0 &&
      html`
        <section>
          <h3 class="mw-card__title">${t('finals.setup.history', 'History')}</h3>
          <ul>${lineup.log.map((entry) => html`<li><span class="mw-muted mw-num">${entry.at}</span> ${entry.out} → ${entry.in}</li>`)}</ul>
        </section>`
    }`

  function listen(element: HTMLElement, show: () => void) {
    dialog = element
    /** Why the last substitution was refused says nothing of the next one. */
    const draw = () => {
      form.problem = ''
      show()
    }
    on<HTMLSelectElement>(element, 'change', '[data-role=team]', async ({ value }) => {
      team = teams.find(({ id }) => id === Number(value))
      // The old line-up goes before the new one is read; otherwise its archers would stand under
      // the name of the new team in the meantime.
      lineup = undefined
      draw()
      const read = await readLineup(Number(value))
      // Answers can arrive in another order than they were asked for. If the user goes from one
      // team to a second and the first answers last, its line-up is dropped here, because `team`
      // is the second by then.
      if (team?.id !== read.key) return
      begin(read)
      draw()
    })
    on<HTMLSelectElement>(element, 'change', '[data-role=out]', ({ value }) => {
      // The archer chosen to come in may not be of the category of the one who leaves now, so that
      // choice is cleared.
      change = { ...change, out: Number(value), in: 0 }
      draw()
    })
    on<HTMLSelectElement>(element, 'change', '[data-role=in]', ({ value }) => {
      change.in = Number(value)
      draw()
    })
    // `data-kind` names the property to set, day or time. Where `valueIn` gives nothing, the value
    // counts as empty here; `save` looks at the fields themselves for what cannot be read.
    on(element, 'change', '[data-kind]', (field) => {
      change[field.dataset.kind as 'day' | 'time'] = (valueIn(field, locale) ?? '') as string
    })
  }

  const title = t('finals.setup.lineupsTitle', 'Team line-ups')
  await openFormDialog<object, boolean>({
    i18n,
    title: `${title} · ${event.EvEventName || event.EvCode}`,
    lock: { i18n, tournamentId, phase: phaseNamed('teamFinals') },
    values: {},
    isLasting: true,
    // A day or time alone is no change, as nothing can be stored until somebody is chosen to come
    // in.
    isChanged: () => change.in > 0,
    listen,
    fields: (drawn) => {
      // Kept for `listen`, which clears the problem of the form when another choice is made.
      form = drawn
      return html`
        <p class="mw-muted">${t('finals.setup.lineupsHelp', 'A substitution takes effect from the time given; it is kept in the history.')}</p>
        <label class="mw-field">
          <span class="mw-field__label">${t('finals.setup.team', 'Team')}</span>
          <select class="mw-input" data-role="team">
            ${teams.map((one) => html`<option value="${one.id}" ${one === team && html`selected`}>${one.rank}. ${displayName(one)} — ${membersLine(vm.entrant(one.id))}</option>`)}
          </select>
        </label>
      ${lineup && renderLineup(lineup)}`
    },
    saveLabel: t('finals.setup.substitute', 'Substitute'),
    async save() {
      if (!team || !change.in) throw new Error(t('finals.setup.chooseIn', 'Choose who comes in.'))
      // Without this check, a time that cannot be read would pass as empty, and the substitution
      // could take effect at another moment than the one typed.
      const unread = [...dialog.querySelectorAll<HTMLInputElement>('[data-kind]')].map((field) =>
        problemOf(field, i18n),
      )
      if (unread.some(Boolean)) throw new Error(unread.find(Boolean))
      const { id } = team
      const { day, time, ...archers } = change
      // Half a moment is completed: 09:30 alone means today at 09:30, and a day alone means 00:00
      // on that day. The present moment counts only when both are empty.
      const at = day || time ? `${day || localDay()}T${time || '00:00'}` : localSqlDateTime()
      const saving = vm.saveService.save(
        'teamBrackets',
        'substitute',
        [tournamentId, event.EvCode, id, { ...archers, at }],
        { label: `${displayName(team)}: ${title}`, shownIn: dialog },
      )
      try {
        await storeChange(vm, saving)
      } catch (error) {
        // Somebody else may have changed the team, and so be the reason.
        const read = await readLineup(id).catch(() => lineup!)
        const isIn = (archers: Lineup['candidates'], archer: number) => archers.some(({ id }) => id === archer)
        // The choice survives if the one archer is still a member and the other still a candidate.
        // Otherwise it would name somebody whom the selects no longer offer, so it starts over.
        if (isIn(read.members, change.out) && isIn(read.candidates, change.in)) lineup = read
        else begin(read)
        // Thrown on only now, so that the line-up is up to date by the time the refusal leaves
        // `save`.
        throw error
      }
      // Members, candidates and history differ after the substitution. Beginning anew also clears
      // day and time, which must not carry over to the next one.
      begin(await readLineup(id))
      return true
    },
  })
}
