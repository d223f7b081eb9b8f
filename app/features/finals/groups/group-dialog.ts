/*
 * Shows the form that makes a finals group or edits one, and stores the result. A group's fields
 * become flat form values in valuesOf, since a select holds text and each level and target needs a
 * field of its own; fieldsIn turns them back on saving. In between, the dialog renders from the
 * current values, and its change handler resets the values that depend on another one. An edit
 * also sends the fields as they were when read, so that a change made elsewhere meanwhile can be
 * noticed and the user told.
 */
import { bracketSizes } from '../../../core/engine/finals/bracket-sizes'
import { resolveFinalsPhaseTitle } from '../../../core/engine/finals/finals-schedule'
import {
  defaultAthTargetForPhase,
  type FinalsGroup,
  fieldsOf,
  type GroupFields,
  sanitizeEventCode,
} from '../../../core/engine/finals/groups/finals-groups'
import { GROUP_TYPES, type GroupType } from '../../../core/engine/finals/groups/group-types'
import { numQualifiedByPhase, phaseLadder, selectableStartPhases } from '../../../core/engine/finals/phases'
import { phaseNamed } from '../../../core/engine/locks/locks'
import { isCoded } from '../../../core/errors'
import type { Translator } from '../../../core/i18n/i18n'
import { checkField, choicesField, numberField, selectField, textField } from '../../../core/ui/form/fields'
import type { Form } from '../../../core/ui/form/form'
import { type Html, html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import { sizeText } from '../event.view'
import type { FinalsViewModel } from '../finals.vm'
import { changedText } from '../set-up/store-change'

/** How many places a level can decide. */
const LEVEL_SIZES = [4, 8, 16, 32, 64]

/** The fields of a group. Choices are texts; the levels and the archers on a target have a field each. */
interface Values {
  label: string
  code: string
  type: string
  startPhase: string
  numQualified: number | null
  firstQualified: number | null
  sourceCodes: string[]
  multiTeam: boolean
  multiTeamNo: number | null
  /**
   * Levels are numbered from 0 without gaps, and targets carry their phase. Either may be absent:
   * a missing level ends the list, a missing target means the default for its phase.
   */
  [choice: `level${number}` | `target${number}`]: string
}

/**
 * The start of a new group: ranks 1 to 8. What is left out here is filled in by valuesOf, such as
 * the individual type and an empty list of sources.
 */
const NEW: GroupFields = { startPhase: 4, numQualified: 8, firstQualified: 1 }

/**
 * Spreads lists into numbered fields: levels of 8 and 4 places become level0 "8" and level1 "4".
 * The source codes are copied, so that the form's list is not the group's own.
 */
const valuesOf = ({ classificationLevels = [], athTarget = {}, ...fields }: GroupFields): Values => ({
  ...Object.fromEntries(classificationLevels.map(({ count }, index) => [`level${index}`, String(count)])),
  ...Object.fromEntries(Object.entries(athTarget).map(([phase, count]) => [`target${phase}`, String(count)])),
  label: fields.label ?? '',
  code: fields.code ?? '',
  type: fields.type ?? 'individual',
  startPhase: String(fields.startPhase),
  numQualified: fields.numQualified ?? null,
  firstQualified: fields.firstQualified ?? null,
  sourceCodes: [...(fields.sourceCodes ?? [])],
  multiTeam: fields.multiTeam ?? false,
  multiTeamNo: fields.multiTeamNo ?? 0,
})

/** The sizes of the levels as their fields have them, 0 where one was taken away, and behind them a free one. */
function levelsIn(values: Values): number[] {
  // A level taken away holds an empty text, which counts as 0 and does not end the loop. With "8",
  // "" and "4" the sizes are 8, 0, 4 and the result is 8, 0, 4, 0: the gap stays, so later fields
  // keep their names while the user edits. Only trailing zeros are cut, and with no level at all
  // the result is a single 0, the free field.
  const sizes: number[] = []
  for (let index = 0; values[`level${index}`] !== undefined; index++) sizes.push(Number(values[`level${index}`]))
  return [...sizes.slice(0, sizes.findLastIndex(Boolean) + 1), 0]
}

/**
 * A default is not written into the values, so an untouched target follows the default of its
 * phase.
 */
const targetIn = (values: Values, phase: number) => values[`target${phase}`] ?? String(defaultAthTargetForPhase(phase))

/**
 * Gives the fields to store. Targets are taken for the phases from the chosen start on, whether
 * chosen or default, and the gaps among the levels disappear here: 8, 0, 4, 0 is stored as 8 and
 * 4. Emptied numbers fall back to 0, or to 1 for the first rank.
 */
function fieldsIn(values: Values): GroupFields {
  const { label, code, type, sourceCodes, multiTeam } = values
  const startPhase = Number(values.startPhase)
  return {
    label,
    code,
    type,
    startPhase,
    sourceCodes,
    multiTeam,
    numQualified: values.numQualified ?? 0,
    firstQualified: values.firstQualified ?? 1,
    multiTeamNo: values.multiTeamNo ?? 0,
    athTarget: Object.fromEntries(phaseLadder(startPhase).map((phase) => [phase, Number(targetIn(values, phase))])),
    classificationLevels: levelsIn(values)
      .filter(Boolean)
      .map((count) => ({ count })),
  }
}

/**
 * Every type other than the two of teams reads as individual.
 */
export function typeText(type: GroupType, { t }: Translator): string {
  if (type === 'mixed_team') return t('finals.type.mixed_team', 'Mixed team')
  return type === 'team' ? t('finals.type.team', 'Team') : t('finals.type.individual', 'Individual')
}

/** Makes a group of one or more events, or changes one. */
export async function openGroup(vm: FinalsViewModel, group?: FinalsGroup) {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  const service = vm.repositories.create('finals')
  // The groups tab offers its buttons only once the context has been read, so it is present here.
  const { sourceEvents } = vm.state.context!
  // Mixed teams count as teams, here and wherever events are told apart.
  const isOfTeams = (type: string) => type !== 'individual'
  // The fields the edit is based on. They are replaced when a save finds that the group has
  // changed, and stay undefined for a new group.
  let was = group && fieldsOf(group)
  // Once the bracket is drawn, its size, cut, first rank and levels can't be edited; label,
  // sources and targets still can.
  const isFixed = group?.generated ?? false

  function renderSources(form: Form<Values>): Html {
    const { type } = form.values
    // Individual groups draw on individual events and team groups on team events. The group's own
    // event is left out, as it would be its own source, unless it was stored as one already: then
    // it must stay visible to be kept or unticked.
    const offered = sourceEvents.filter(
      (event) =>
        isOfTeams(event.type) === isOfTeams(type) &&
        (event.code !== group?.code || was?.sourceCodes.includes(event.code)),
    )
    if (!offered.length)
      return html`<p class="mw-muted">${t('finals.form.noSourceEvents', 'No qualification events found.')}</p>`
    return choicesField(form, 'sourceCodes', t('finals.form.sourceEvents', 'Source qualification event(s)'), {
      isList: true,
      choices: offered.map(({ code, label, entryCount }) => ({
        value: code,
        label: `${label} (${code}) · ${entryCount}`,
      })),
    })
  }

  function renderTargets(form: Form<Values>): Html {
    // Each select gets a copy of the form whose only value is its own, so that it can show the
    // default for its phase without that default entering the real values.
    const choices = [
      { value: '1', label: t('finals.form.oneArcher', '1 archer/target') },
      { value: '2', label: t('finals.form.twoArchers', '2 archers/target') },
    ]
    return html`
      <fieldset class="finals-format">
        <legend class="mw-field__label">${t('finals.form.athTarget', 'Archers per target')}</legend>
        <div class="mw-fields">
          ${phaseLadder(Number(form.values.startPhase)).map((phase) => {
            const name = `target${phase}` as const
            const shown = { ...form, values: { [name]: targetIn(form.values, phase) } }
            return selectField(shown as Form<Record<string, string>>, name, resolveFinalsPhaseTitle(phase, t), {
              choices,
            })
          })}
        </div>
      </fieldset>`
  }

  /** The levels that stand, and a field to add the next. */
  function renderLevels(form: Form<Values>): Html {
    const { firstQualified, numQualified } = form.values
    // The first place after the cut, moved on by each level as the fields are mapped in order.
    // With first rank 1 and 8 qualifiers it is 9; a level of 8 is labelled 9-16 and the next one
    // starts at 17. A level taken away counts 0 and moves nothing.
    let first = (firstQualified ?? 1) + (numQualified ?? 0)
    const none = { value: '', label: t('finals.config.noClassification', 'none') }
    return html`
      <fieldset class="finals-format">
        <legend class="mw-field__label">${t('finals.form.classification', 'Classification matches beyond the podium')}</legend>
        <p class="mw-field__hint">${t('finals.form.levelsHint', 'Archers who miss the cut can shoot brackets of their own for the places right after it.')}</p>
        <div class="mw-fields">
          ${levelsIn(form.values).map((count, index) => {
            const range = { from: first, to: first + count - 1 }
            first += count
            const label = count
              ? t('finals.form.places', range, 'Places {from}-{to}')
              : t('finals.form.addClassification', 'Add a classification round')
            const name = `level${index}` as const
            // What another program has stored stays a choice.
            const sizes = [...new Set([...LEVEL_SIZES, count])].filter(Boolean)
            const shown = { ...form, values: { [name]: count ? String(count) : '' } }
            return selectField(shown as Form<Record<string, string>>, name, label, {
              disabled: isFixed,
              choices: [none, ...sizes.map((size) => ({ value: String(size), label: String(size) }))],
            })
          })}
        </div>
      </fieldset>`
  }

  // Shown for team types only. The maximum is disabled while several teams are not allowed, but
  // its value stays in the form and is saved with the rest.
  function renderTeams(form: Form<Values>): Html {
    const { multiTeam } = form.values
    return html`
      <fieldset>
        <legend class="mw-field__label">${t('finals.form.multiTeam', 'Multiple teams per club')}</legend>
        <p class="mw-field__hint">${t('finals.form.multiTeamHint', "Let a club field more than one roster (e.g. Club A team 1, Club A team 2). Archers auto-fill rosters by score unless manually pinned via an archer's sub-team number.")}</p>
        ${checkField(form, 'multiTeam', t('finals.form.multiTeamEnable', 'Allow multiple teams per club for this event'))}
        ${numberField(form, 'multiTeamNo', t('finals.form.multiTeamNo', 'Max teams per club (0 = unlimited)'), { min: 0, max: 9, disabled: !multiTeam })}
      </fieldset>`
  }

  await openFormDialog<Values, boolean>({
    i18n,
    title: group ? t('finals.config.editGroup', 'Edit finals group') : t('finals.config.newGroup', 'New finals group'),
    lock: { i18n, tournamentId, phase: phaseNamed('tournamentData') },
    values: valuesOf(was ?? NEW),
    fields(form) {
      const team = isOfTeams(form.values.type)
      // The group's present size stays on offer even if it is no longer selectable as a start;
      // otherwise the select would have no choice for the stored value.
      const sizes = bracketSizes(vm.state.tournament.ToLocRule, team).filter(
        ({ phase }) => selectableStartPhases().includes(phase) || String(phase) === form.values.startPhase,
      )
      return html`
        ${isFixed && html`<p class="mw-alert mw-alert--info">${t('finals.form.drawn', 'The bracket is drawn: start it over before changing its size or its classification rounds.')}</p>`}
        <div class="mw-fields">
          ${textField(form, 'label', t('finals.form.label', 'Label'), { required: true })}
          ${textField(form, 'code', t('finals.form.code', 'Event code'), { required: true, disabled: group !== undefined, attributes: html`maxlength="10" autocapitalize="characters" spellcheck="false"` })}
          ${selectField(form, 'type', t('finals.form.type', 'Type'), { disabled: group !== undefined, choices: GROUP_TYPES.map((type) => ({ value: type, label: typeText(type, i18n) })) })}
          ${selectField(form, 'startPhase', t('finals.form.startPhase', 'Bracket size'), { disabled: isFixed, choices: sizes.map((size) => ({ value: String(size.phase), label: sizeText(size, team, i18n) })) })}
          ${numberField(form, 'numQualified', t('finals.form.numQualified', 'Qualifiers (cut)'), { required: true, min: 1, max: numQualifiedByPhase(Number(form.values.startPhase)), disabled: isFixed })}
          ${numberField(form, 'firstQualified', t('finals.form.firstQualified', 'Starting rank'), { required: true, min: 1, disabled: isFixed })}
        </div>
        ${renderSources(form)}
        ${renderTargets(form)}
        ${team && renderTeams(form)}
        ${renderLevels(form)}`
    },
    // Runs on the values after a field has changed, and adjusts those that depend on it.
    change(name, values) {
      // The old sources belong to the other list if the type went from individual to team or back,
      // and would be saved without being visible.
      if (name === 'type') values.sourceCodes = []
      if (name !== 'startPhase') return
      // The cut is set to the most that the new size takes, which is also the maximum of its
      // field; the user may lower it afterwards.
      values.numQualified = numQualifiedByPhase(Number(values.startPhase))
      // Choices made for the former size are dropped, so that every phase of the new one starts
      // from its default.
      for (const choice of Object.keys(values)) {
        if (choice.startsWith('target')) delete values[choice as `target${number}`]
      }
    },
    check({ code, type, sourceCodes }) {
      // An individual event and a team event may share a code, so only events of the same sort
      // count. The typed code is compared in its sanitized form, against stored codes in capitals.
      const isTaken = sourceEvents.some(
        (event) => isOfTeams(event.type) === isOfTeams(type) && event.code.toUpperCase() === sanitizeEventCode(code),
      )
      // The code is checked for a new group only: that of an existing group can't be edited and
      // would be found among the events as its own.
      return {
        ...(!group && isTaken && { code: t('finals.form.codeTaken', 'This code exists already.') }),
        ...(!sourceCodes.length && { sourceCodes: t('finals.form.chooseSource', 'Choose at least one event.') }),
      }
    },
    async save(values) {
      const fields = fieldsIn(values)
      if (!group) await service.createGroup(tournamentId, fields)
      else {
        try {
          // The group is addressed by its existing code, and the earlier fields go along for
          // comparison with the store.
          await service.saveGroup(tournamentId, group.code, { ...fields, was })
        } catch (error) {
          // Other failures are passed on unchanged.
          if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
          // Reads the group as it stands now and makes that the new basis, so that the next save
          // is compared with it and does not fail again over the same change. The error thrown
          // after it tells the user what happened.
          was = fieldsOf(await service.getGroup(tournamentId, group.code, { teamEvent: Number(isOfTeams(group.type)) }))
          throw new Error(changedText(i18n))
        }
      }
      vm.toastService.success(t('finals.config.saved', 'Finals group saved.'))
      await vm.refresh()
      return true
    },
  })
}
