/*
 * Opens the dialogs in which one rule item is added, edited or deleted, for each kind of rule. The
 * form is built from the groups that rule-fields gives for the kind, and on saving, changeOf
 * reduces it to the fields that differ, along with what was stored before. If somebody else has
 * changed the same fields, the dialog takes over their values as the new known state, marks the
 * fields and lets the user save again. After a request, whether it succeeds or not, RULE_LISTS is
 * loaded again.
 */
import type { EntriesRow } from '../../../core/db/schema'
import { numQualifiedByPhase } from '../../../core/engine/finals/phases'
import { isSameCode } from '../../../core/engine/rules/codes'
import { lostWith } from '../../../core/engine/rules/main-events'
import type { RuleKind } from '../../../core/engine/rules/rule-kinds'
import { isCoded } from '../../../core/errors'
import { changedMeanwhile, failureText } from '../../../core/i18n/failures'
import type { I18n, Translator } from '../../../core/i18n/i18n'
import type { Option } from '../../../core/ui/form/combobox'
import { choicesField, numberField, selectField, textField } from '../../../core/ui/form/fields'
import { type Form, fieldErrors } from '../../../core/ui/form/form'
import { type Html, html } from '../../../core/ui/html'
import { openConfirmDialog } from '../../../core/ui/modal/dialogs'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import { askAlreadyShot } from '../../../core/ui/scores/already-shot'
import { askTakenBack } from '../../../core/ui/scores/taken-back'
import type { TournamentViewModel } from '../tournament.vm'
import type { RuleField, RuleGroup, RuleValues } from './field-kit'
import { changeOf, groupsOf, storedFields, valuesOf } from './rule-fields'
import type { RuleItem, RuleSection } from './sections'

/** What every rule that is written may change of what the screen shows. */
export const RULE_LISTS = [
  ...(['divisions', 'classes', 'sub_class', 'tournament_distances', 'target_faces'] as const),
  ...(['events', 'event_class'] as const),
]

/** What another program has stored stays a choice. What a new event leaves open is taken from the others. */
const withStored = (choices: readonly Option[] = [], stored: RuleValues[string] | undefined, { t }: Translator) => {
  // Brings a single value and a list of codes to one shape. Nothing stored becomes '', which then
  // turns into the "Like similar events" choice unless the choices already have an empty value. A
  // stored '7' among the choices '0' and '1' is put in front with '7' as its label.
  const values = Array.isArray(stored) ? stored : [String(stored ?? '')]
  const unknown = values.filter((value) => !choices.some((choice) => choice.value === value))
  const open = t('tournaments.cockpit.rules.likeSimilar', 'Like similar events')
  return [...unknown.map((value) => ({ value, label: value || open })), ...choices]
}

/**
 * Picks the input by `control`. The choices are completed from `shown`, the values at opening, and
 * not from the form's current ones, so an unusual stored value can still be chosen again after the
 * user has moved away from it.
 */
function renderField(form: Form<RuleValues>, field: RuleField, shown: RuleValues): Html {
  const { name, label, control, length, isWide } = field
  const hint = field.hint
  if (control === 'number') {
    return numberField(form as Form<Record<string, number | null>>, name, label, { hint, isWide, min: 0 })
  }
  const choices = withStored(field.choices, shown[name], form.i18n)
  if (control === 'codes') return choicesField(form as Form<Record<string, string[]>>, name, label, { hint, choices })
  const texts = form as Form<Record<string, string>>
  if (control === 'select') return selectField(texts, name, label, { hint, isWide, choices })
  const attributes = length ? html`maxlength="${length}"` : undefined
  return textField(texts, name, label, { hint, isWide, attributes, required: field.isCode })
}

/** Which classification events a choice takes away, before it does. */
function lossHint({ event }: RuleItem, { MarwenRankingMode, EvNumQualified }: RuleValues, { t }: Translator) {
  // A new item has no event yet, so nothing can be lost. Otherwise the mode and the number
  // qualified come from the form as it stands, and the warning follows each choice before it is
  // saved.
  const lost = event ? lostWith(event, String(MarwenRankingMode), Number(EvNumQualified)) : []
  if (!lost.length) return undefined
  const names = lost.map(({ EvEventName, EvCode }) => EvEventName || EvCode).join(', ')
  return t('tournaments.cockpit.rules.rankingLoses', { names }, 'These go with all that was shot in them: {names}.')
}

/** Until its matches, an event's golds count for the category alone whose code it has. */
function isOfCategory(code: string, { MarwenDivisions, MarwenClasses }: RuleValues) {
  // Wrapping and flattening turns a missing value into an empty list and a single code into a list
  // of one. Each division is then joined with each class: CO and CL with M give COM and CLM, and
  // one match with the event's code is enough.
  const [divisions = [], classes = []] = [MarwenDivisions, MarwenClasses].map((codes) => [codes ?? []].flat())
  return divisions.some((division) => classes.some((archerClass) => isSameCode(`${division}${archerClass}`, code)))
}

const matchesOnly = ({ t }: Translator) =>
  t(
    'tournaments.cockpit.rules.help.matchesOnly',
    'Counts in the matches of this event only. In the qualification, the archer’s category decides.',
  )

/** Says below each field what somebody else has stored there meanwhile. */
function conflictsIn(stored: object, groups: readonly RuleGroup[], i18n: I18n) {
  // valuesOf brings the stored columns to the form's shape first, so that scoring letters read as
  // arrow values and codes as lists. Only fields present in `stored` get a message, and a value
  // without a matching choice is shown as it is.
  const shown = valuesOf(groups, { ...stored })
  const fields = groups.flatMap(({ fields }) => fields).filter(({ name }) => Object.hasOwn(stored, name))
  const textOf = ({ name, choices = [] }: RuleField) =>
    [shown[name] ?? '']
      .flat()
      .map((value) => choices.find((choice) => choice.value === value)?.label ?? String(value))
      .join(', ')
  return fieldErrors(Object.fromEntries(fields.map((field) => [field.name, changedMeanwhile(textOf(field), i18n)])))
}

const titleOf = ({ title }: RuleSection, item: RuleItem | undefined, { t }: Translator) =>
  item
    ? t('tournaments.cockpit.rules.modal.edit', { section: title, name: item.label }, '{section}: {name}')
    : t('tournaments.cockpit.rules.modal.add', { section: title }, '{section}: add')

/**
 * Finds the column that holds an item's position, whichever kind it belongs to: a name ending in
 * ViewOrder, or exactly EvProgr.
 */
const ORDER = /ViewOrder$|^EvProgr$/

/** A new item stands behind the others. */
function newValues(groups: readonly RuleGroup[], { items }: RuleSection): RuleValues {
  const values = valuesOf(groups)
  const order = Object.keys(values).find((name) => ORDER.test(name))
  if (!order) return values
  // The 0 covers an empty section, where Math.max alone would give -Infinity: the first item gets
  // 1, and one added after a highest position of 4 gets 5.
  const last = Math.max(0, ...items.map(({ row }) => Number((row as Record<string, unknown>)[order])))
  return { ...values, [order]: last + 1 }
}

/** Asks for an item of the rules, which is new where none is given, and stores what was changed of it. */
export async function openRuleModal(vm: TournamentViewModel, section: RuleSection, item?: RuleItem) {
  const { i18n, state, rulesService, toastService } = vm
  const { t } = i18n
  const { kind } = section
  const groups = groupsOf[kind](vm, !item)
  /** The values that the user has seen stored. */
  const seen = item ? storedFields(item) : {}
  // `shown` stays the yardstick for what the user has changed, while `seen` is updated after a
  // conflict. Keep the two apart: one is in the form's shape, the other in the store's.
  const shown = item ? valuesOf(groups, seen) : newValues(groups, section)

  /** What a field says in place of its own hint, as the others stand. */
  function hintFor({ name, hint }: RuleField, values: RuleValues) {
    // An undefined result leaves the field's own hint in place. An existing event is judged by its
    // id, a new one by the code typed so far. For team events `counts` is false, so their golds
    // field carries the remark about matches too.
    if (name === 'MarwenRankingMode') return item && lossHint(item, values, i18n)
    const counts = kind === 'individual-event' && isOfCategory(item?.id ?? String(values.EvCode), values)
    if (name === 'EvGoldsChars' && !counts) return `${hint} ${matchesOnly(i18n)}`
  }

  const renderGroup = (form: Form<RuleValues>, { title, fields }: RuleGroup) => html`
    ${title && html`<h3 class="rules-group">${title}</h3>`}
    <div class="mw-fields">
      ${fields.map((field) => {
        const hint = hintFor(field, form.values)
        return renderField(form, hint ? { ...field, hint } : field, shown)
      })}
    </div>`

  const saved = await openFormDialog({
    i18n,
    lock: vm.lock,
    title: titleOf(section, item, i18n),
    values: shown,
    fields: (form) => html`${groups.map((group) => renderGroup(form, group))}`,
    // A new first phase overwrites the number qualified, including one typed by hand. It can still
    // be changed afterwards, as that field triggers nothing here.
    change(name, values) {
      if (name === 'EvFinalFirstPhase') values.EvNumQualified = numQualifiedByPhase(Number(values[name]))
    },
    // Compares with the codes in the section, which would include an edited item's own. The check
    // therefore relies on the form of an existing item having no field marked `isCode`; without
    // such a field it finds nothing to refuse.
    check(values) {
      const code = groups.flatMap(({ fields }) => fields).find(({ isCode }) => isCode)?.name
      const isTaken = code && section.items.some(({ id }) => isSameCode(id, values[code]))
      return isTaken ? { [code]: t('tournaments.cockpit.rules.codeTaken', 'This code exists already.') } : {}
    },
    async save(values) {
      // A new item is compared with nothing, so its presets are sent as well, even if the user
      // never touched them. With the presets as the yardstick they would be left out. An edit
      // sends only the differences.
      const { fields, was } = changeOf(values, item ? shown : {}, seen)
      if (!Object.keys(fields).length) return true
      const change = item ? { kind, id: item.id, fields, was } : { kind, action: 'create', fields }
      try {
        // The request sits inside both questions, so that the answers about `takenBack` and `shot`
        // travel with the same change.
        await askTakenBack(vm, (takenBack) =>
          askAlreadyShot(i18n, (shot) => rulesService.setRules(state.tournament.ToId, { ...change, takenBack, shot })),
        )
      } catch (error) {
        // Somebody else has deleted it.
        if (isCoded(error, 'NOT_FOUND')) {
          toastService.warning(failureText(error, i18n))
          // A false result ends without the success message at the bottom, since there is nothing
          // left to save to.
          return false
        }
        if (!isCoded(error, 'CHANGED_MEANWHILE') || !error.stored) throw error
        // The next attempt takes `was` from `seen`, so it names the values just reported. Without
        // this line it would send the outdated ones again. The user's own entries stay in the form
        // and still count as changes against `shown`.
        Object.assign(seen, error.stored)
        throw conflictsIn(error.stored, groups, i18n)
      } finally {
        // A refusal may come from what somebody else has changed.
        await vm.refresh(...RULE_LISTS)
      }
      return true
    },
  })
  if (saved) toastService.success(t('tournaments.cockpit.rules.saved', 'Rule item saved.'))
}

/** Where registrations name the items of a kind. */
const HOLDERS: Partial<Record<RuleKind, keyof EntriesRow>> = {
  division: 'EnDivision',
  class: 'EnClass',
  'sub-class': 'EnSubClass',
  'target-face': 'EnTargetFace',
}

/** What goes with an item, or who needs another one. */
async function lossWith({ i18n: { t }, state, tournamentService }: TournamentViewModel, kind: RuleKind, id: string) {
  // Kinds without a column in HOLDERS are not named in registrations. Distances are among them and
  // have to be handled before the `!column` case, which speaks of rankings and matches.
  const column = HOLDERS[kind]
  if (kind === 'distance') {
    return t(
      'tournaments.cockpit.rules.deleteDistance',
      'The archers to whom it applies then go by the next rule that fits them.',
    )
  }
  if (!column) {
    return t(
      'tournaments.cockpit.rules.deleteEvent',
      'Its rankings, its matches and the events for its later places are lost. The archers stay registered.',
    )
  }
  const { entries = [] } = await tournamentService.getTournamentLists(state.tournament.ToId, 'entries')
  const count = entries.filter((entry) => isSameCode(entry[column], id)).length
  return count
    ? t(
        'tournaments.cockpit.rules.deleteHeld',
        { count },
        'Registered archers who have it: {count}. Their registrations need to be corrected afterwards.',
      )
    : t('tournaments.cockpit.rules.deleteFree', 'No registered archer has it.')
}

/** Deletes an item once its user has seen what goes with it. */
export async function deleteRule(vm: TournamentViewModel, { kind }: RuleSection, { id, label }: RuleItem) {
  const { i18n, state, rulesService, toastService } = vm
  const { t } = i18n
  const isConfirmed = await openConfirmDialog({
    i18n,
    title: t('tournaments.cockpit.rules.deleteTitle', { name: label }, 'Delete {name}?'),
    message: await lossWith(vm, kind, id),
    confirmLabel: t('common.delete', 'Delete'),
    danger: true,
  })
  if (!isConfirmed) return
  try {
    await rulesService.setRules(state.tournament.ToId, { kind, id, action: 'delete' })
    toastService.success(t('tournaments.cockpit.rules.deleted', 'Rule item deleted.'))
  } catch (error) {
    // The error ends here, so the refresh below also runs after a refused deletion and shows what
    // is really stored.
    toastService.error(error as Error)
  }
  await vm.refresh(...RULE_LISTS)
}
