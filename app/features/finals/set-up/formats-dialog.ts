/*
 * Opens a dialog for how the matches of an event are shot, and stores only the fields that were
 * changed. `valuesOf` flattens the stored settings into named fields, the form edits these, and
 * `settingsIn` gathers the changed ones back into nested settings. The same fields with their
 * earlier values go along as `was`. Two variables last as long as the dialog: `settings` decides
 * what is locked, and `seen` is what changes are measured against.
 */
import type { BracketDetail } from '../../../core/engine/finals/bracket-detail'
import { namePhase } from '../../../core/engine/finals/phases'
import { roundName } from '../../../core/engine/finals/round-names'
import type { MatchSettings, SettingsChange } from '../../../core/engine/finals/set-up/match-settings'
import { phaseNamed } from '../../../core/engine/locks/locks'
import type { Option } from '../../../core/ui/form/combobox'
import { checkField, numberField, selectField } from '../../../core/ui/form/fields'
import type { Form } from '../../../core/ui/form/form'
import { type Html, html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { FinalsViewModel } from '../finals.vm'
import { storeChange } from './store-change'

/**
 * `started` is nothing the user can set: it decides which fields are disabled, and `valuesOf`
 * leaves it out.
 */
type Settings = MatchSettings & { started: boolean }

/** The fields by what they set: "fin.ends", "round8.elim". Choices are texts, as selects have them. */
type Values = Record<string, string | number | null | boolean>

/**
 * { ends: 5, arrows: 3 } under "fin" becomes { "fin.ends": 5, "fin.arrows": 3 }. `settingsIn` cuts
 * the prefix and the dot off again, so both have to keep to this form.
 */
const withPrefix = (prefix: string, fields: object) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [`${prefix}.${name}`, value]))

/**
 * Values of selects must be the very texts of their options, as the selected option and the
 * changed fields are found with `===`. Flags of a round go through Number for this: `elim: true`
 * in phase 8 becomes "round8.elim": '1'. Team fields exist only where `team` is set, so that they
 * cannot count as changed elsewhere.
 */
function valuesOf({ matchMode, fin, elim, phases, teamBuild, team }: Settings): Values {
  const { creationMode, partial, multiTeam, multiTeamNo } = teamBuild
  return {
    matchMode: String(matchMode),
    ...withPrefix('fin', fin),
    ...withPrefix('elim', elim),
    ...Object.assign(
      {},
      ...phases.map(({ phase, ...round }) =>
        withPrefix(
          `round${phase}`,
          Object.fromEntries(Object.entries(round).map(([name, value]) => [name, String(Number(value))])),
        ),
      ),
    ),
    ...(team && withPrefix('team', { creationMode: String(creationMode), partial, multiTeam, multiTeamNo })),
  }
}

/** What these fields say, in the form in which it is stored. */
function settingsIn(values: Values, names: readonly string[], { phases }: Settings): SettingsChange {
  // Collects the named fields of one group without their prefix: "fin.ends" with 5 gives { ends: 5
  // }. Without such fields it gives 0, which the callers drop as falsy. The dot in the comparison
  // matters: without it, "round1" would also take the fields of "round16".
  const group = (prefix: string, read = (value: Values[string]): unknown => value) => {
    const own = names.filter((name) => name.startsWith(`${prefix}.`))
    return own.length && Object.fromEntries(own.map((name) => [name.slice(prefix.length + 1), read(values[name]!)]))
  }
  const [fin, elim] = [group('fin', Number), group('elim', Number)]
  // The two checks of a team are booleans and stay so; the mode comes from its select as a text,
  // and '2' becomes 2.
  const team = group('team', (value) => (typeof value === 'boolean' ? value : Number(value)))
  // Turns the '0' and '1' from `valuesOf` back into flags. A round with none of the named fields
  // is left out.
  const rounds = phases.flatMap(({ phase }) => {
    const round = group(`round${phase}`, (value) => value === '1')
    return round ? [{ phase, ...round }] : []
  })
  // Groups that are not touched are missing altogether. A change and its `was` are built from the
  // same names and therefore cover the same fields.
  return {
    ...(names.includes('matchMode') && { matchMode: Number(values.matchMode) }),
    ...(fin && { fin }),
    ...(elim && { elim }),
    ...(rounds.length && { phases: rounds }),
    ...(team && { team }),
  }
}

/** Asks how the matches of the open event are shot, and stores what was changed of it. */
export async function openFormats(vm: FinalsViewModel, { event, team, shotMatches }: BracketDetail) {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  // Kept as a function because `save` has the settings read again through it.
  const read = () => vm.repositories.create(vm.kind()).settings(tournamentId, event.EvCode)
  let settings = await read()
  /** The values that the user has seen stored. */
  const seen = valuesOf(settings)
  // Set by `listen`; `save` passes it on as the place where saving is shown.
  let dialog: Element

  // `Values` mixes texts, numbers and booleans, while the field helpers take forms of one type.
  // The casts hold only as long as each name goes to the helper that fits what `valuesOf` put
  // there.
  const selectOf = (form: Form<Values>, name: string, label: string, choices: readonly Option[], disabled = false) =>
    selectField(form as Form<Record<string, string>>, name, label, { choices, disabled })
  const numberOf = (form: Form<Values>, name: string, label: string, max: number, disabled: boolean, min = 1) =>
    numberField(form as Form<Record<string, number>>, name, label, { min, max, required: true, disabled })

  function renderFormat(form: Form<Values>, prefix: 'fin' | 'elim', title: string): Html {
    // Taken from `settings` at each drawing, so the fields lock once newly read settings say so.
    const { started } = settings
    return html`
      <fieldset class="finals-format">
        <legend class="mw-field__label">${title}</legend>
        <div class="mw-fields">
          ${numberOf(form, `${prefix}.ends`, t('finals.setup.ends', 'Ends'), 12, started)}
          ${numberOf(form, `${prefix}.arrows`, t('finals.setup.arrows', 'Arrows per end'), 9, started)}
          ${numberOf(form, `${prefix}.so`, t('finals.setup.so', 'Shoot-off arrows'), 9, started)}
        </div>
      </fieldset>`
  }

  function renderRounds(form: Form<Values>): Html {
    // The position of a choice is its value: for `twoPerTarget`, '0' is shown as "1" and '1' as
    // "2". Two choices in this order are therefore needed for `settingsIn` to read the right flag.
    const columns = [
      {
        name: 'elim',
        label: t('finals.setup.format', 'Format'),
        choices: [t('finals.setup.final', 'Final'), t('finals.setup.elim', 'Elimination')],
      },
      { name: 'twoPerTarget', label: t('finals.setup.perTarget', 'Opponents per target'), choices: ['1', '2'] },
      { name: 'twoMatches', label: t('finals.setup.matchesPerTarget', 'Matches per target'), choices: ['1', '2'] },
    ]
    // Once `started` is set, only the format column is disabled; how targets are shared can still
    // change.
    return html`
      <table class="mw-table finals-formats">
        <thead><tr><th scope="col">${t('finals.setup.round', 'Round')}</th>${columns.map(({ label }) => html`<th scope="col">${label}</th>`)}</tr></thead>
        <tbody>
          ${settings.phases.map(({ phase }) => {
            const round = roundName(namePhase(settings.firstPhase, phase), t)
            return html`
              <tr data-key="${phase}">
                <th scope="row">${round}</th>
                ${columns.map(({ name, label, choices }) => {
                  const field = `round${phase}.${name}`
                  return html`
                    <td data-label="${label}">
                      <select class="mw-input" name="${field}" aria-label="${round}: ${label}" ${name === 'elim' && settings.started && html`disabled`}>
                        ${choices.map((text, value) => html`<option value="${value}" ${String(value) === form.values[field] && html`selected`}>${text}</option>`)}
                      </select>
                    </td>`
                })}
              </tr>`
          })}
        </tbody>
      </table>`
  }

  function renderTeams(form: Form<Values>): Html {
    // Teams are locked by `drawn` and not by `started`: a drawn bracket already rests on them,
    // even before a match is shot.
    const { drawn } = settings
    const checks = form as Form<Record<string, boolean>>
    // The position in this list is the number that is stored, so the order must stay: the third
    // entry is mode 2.
    const modes = [
      t('finals.setup.mode0', 'Club, or second club when the archer has one'),
      t('finals.setup.mode1', 'Club'),
      t('finals.setup.mode2', 'Second club'),
      t('finals.setup.mode3', 'Third club'),
    ].map((label, value) => ({ label, value: String(value) }))
    // The number of teams is asked only while several are allowed. Its least value is 0, for no
    // limit, where the other numbers start at 1.
    return html`
      <section class="mw-stack">
        <h3 class="mw-card__title">${t('finals.setup.teams', 'How teams are made')}</h3>
        ${drawn && html`<p class="mw-alert mw-alert--info">${t('finals.setup.teamLocked', 'The bracket is drawn: start it over to change how teams are made.')}</p>`}
        ${selectOf(form, 'team.creationMode', t('finals.setup.creationMode', 'Teams are made by'), modes, drawn)}
        ${checkField(checks, 'team.partial', t('finals.setup.partial', 'Accept incomplete teams'), { disabled: drawn })}
        ${checkField(checks, 'team.multiTeam', t('finals.setup.multiTeam', 'A club can enter several teams (1st, 2nd, 3rd team)'), { disabled: drawn })}
        ${
          form.values['team.multiTeam'] === true &&
          numberOf(
            form,
            'team.multiTeamNo',
            t('finals.setup.multiTeamNo', 'Teams per club at most (0 = no limit)'),
            9,
            drawn,
            0,
          )
        }
      </section>`
  }

  // The formats can be locked without a scored match, because of a bye. A `shotMatches` of 0 tells
  // the two reasons apart.
  const lockedText = shotMatches
    ? t(
        'finals.setup.formatLocked',
        'Matches have been scored: the formats are locked. The target layout can still change.',
      )
    : t('finals.setup.formatLockedByBye', 'The draw has a bye. Start over to change the formats.')
  const title = t('finals.setup.settingsTitle', 'Format and layout')
  // The form gets a copy of `seen`: if it wrote into that object itself, `save` would find no
  // difference.
  await openFormDialog<Values, boolean>({
    i18n,
    title: `${title} · ${settings.name}`,
    lock: { i18n, tournamentId, phase: phaseNamed('tournamentData') },
    values: { ...seen },
    listen(element) {
      dialog = element
    },
    fields: (form) => html`
      <section class="mw-stack">
        ${settings.started && html`<p class="mw-alert mw-alert--info">${lockedText}</p>`}
        ${selectOf(
          form,
          'matchMode',
          t('finals.setup.scoring', 'Scoring'),
          [
            { value: '1', label: t('finals.setup.sets', 'Set system') },
            { value: '0', label: t('finals.setup.cumulative', 'Cumulative score') },
          ],
          settings.started,
        )}
        ${renderFormat(form, 'fin', t('finals.setup.finFormat', 'Final format'))}
        ${renderFormat(form, 'elim', t('finals.setup.elimFormat', 'Elimination format'))}
      </section>
      <section class="mw-stack">
        <div>
          <h3 class="mw-card__title">${t('finals.setup.rounds', 'Round by round')}</h3>
          <p class="mw-muted">${t('finals.setup.roundsHelp', 'Which format each round uses, and how archers share the targets.')}</p>
        </div>
        ${renderRounds(form)}
      </section>
      ${team && renderTeams(form)}`,
    async save(values) {
      // Only fields that differ from what the user has seen are sent, so that an untouched one
      // does not overwrite what a colleague has stored there meanwhile.
      const changed = Object.keys(seen).filter((name) => values[name] !== seen[name])
      if (!changed.length) return true
      // Going from 5 ends to 4 in the final format gives { fin: { ends: 4 }, was: { fin: { ends: 5
      // } } }.
      const change = { ...settingsIn(values, changed, settings), was: settingsIn(seen, changed, settings) }
      const saving = vm.saveService.save(vm.kind(), 'saveSettings', [tournamentId, event.EvCode, change], {
        label: `${settings.name}: ${title}`,
        shownIn: dialog,
      })
      // Only the changed fields are renewed in `seen`. If a colleague's new value for another
      // field went in as well, the old value still in the form would look like a change of this
      // user, and the next save would undo the colleague's.
      await storeChange(vm, saving, async () => {
        settings = await read()
        const stored = valuesOf(settings)
        for (const name of changed) seen[name] = stored[name]!
      })
      return true
    },
  })
}
