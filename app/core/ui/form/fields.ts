import calendarIcon from 'lucide-static/icons/calendar-days.svg?raw'
import clockIcon from 'lucide-static/icons/clock.svg?raw'
import type { Day } from '../../days'
import type { Locale } from '../../i18n/locales'
import { writeNumber } from '../../i18n/typed'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import type { Option } from './combobox'
import type { Form } from './form'
import { KINDS } from './read-fields'

// The fields of a form, each drawn from the form's record: its value, and what is wrong with it.

type Names<Values, Value> = { [Name in keyof Values]: Values[Name] extends Value ? Name : never }[keyof Values] & string

interface FieldOptions {
  /** Stands below the field until something is wrong with it. */
  hint?: string
  required?: boolean
  disabled?: boolean
  /** Takes a line of its own among fields that stand side by side. */
  isWide?: boolean
  /** Further attributes of the control itself. */
  attributes?: Html
}

/** The text below a control, and the attributes that tie both together. */
function noteOf({ id, errors }: Form, name: string, hint?: string) {
  const error = (errors as Record<string, string | undefined>)[name]
  return {
    described: (error || hint) && html`aria-describedby="${id}-${name}-note"`,
    invalid: error && html`aria-invalid="true"`,
    note: html`<p class="${error ? 'mw-field__error' : 'mw-field__hint'}" id="${id}-${name}-note">${error || hint}</p>`,
  }
}

/** A control under its label. */
function field(
  form: Form,
  name: string,
  label: string | Html,
  options: FieldOptions,
  control: (attributes: Html) => Html,
) {
  const { hint, required, disabled, isWide, attributes } = options
  const { described, invalid, note } = noteOf(form, name, hint)
  return html`
    <div class="mw-field ${isWide && 'mw-field--wide'}">
      <label class="mw-field__label" for="${form.id}-${name}">${label}</label>
      ${control(html`id="${form.id}-${name}" name="${name}" ${described} ${invalid} ${required && html`required`} ${disabled && html`disabled`} ${attributes}`)}
      ${note}
    </div>`
}

interface TextOptions extends FieldOptions {
  type?: 'text' | 'email' | 'tel' | 'url' | 'password'
  /** More than one makes it a text of several lines. */
  lines?: number
}

export function textField<Values extends object>(
  form: Form<Values>,
  name: Names<Values, string>,
  label: string,
  { type = 'text', lines = 1, ...options }: TextOptions = {},
) {
  const value = form.values[name]
  const length = form.lengths[name]
  const limit = length && html`maxlength="${length}"`
  return field(form, name, label, options, (attributes) =>
    lines > 1
      ? html`<textarea class="mw-input" rows="${lines}" ${limit} ${attributes}>${value}</textarea>`
      : html`<input class="mw-input" type="${type}" value="${value}" ${limit} ${attributes}>`,
  )
}

interface NumberOptions extends FieldOptions {
  unit?: string
  min?: number
  max?: number
  /** What the arrow keys add and take away. */
  step?: number
}

/** A number with its unit; null while the field is empty. */
export function numberField<Values extends object>(
  form: Form<Values>,
  name: Names<Values, number | null>,
  label: string,
  { unit, min, max, step = 1, ...options }: NumberOptions = {},
) {
  const value = form.values[name] as number | null
  const shown = value === null ? '' : writeNumber(value, form.i18n.getLocale())
  return field(
    form,
    name,
    html`${label}${unit && html`<span class="mw-visually-hidden"> (${unit})</span>`}`,
    options,
    (attributes) => html`
      <span class="mw-unit">
        <input class="mw-input" data-kind="number" data-min="${min}" data-max="${max}" data-step="${step}" inputmode="decimal" autocomplete="off" value="${shown}" ${attributes}>
        ${unit && html`<span aria-hidden="true">${unit}</span>`}
      </span>`,
  )
}

interface MomentOptions extends FieldOptions {
  min?: string
  max?: string
}

interface MomentControl {
  locale: Locale
  /** As it is stored: "2026-05-16", "09:30". */
  value: string
  /** Its name for screen readers, among others. */
  attributes: Html
  min?: string
  max?: string
}

/** Typed as people write it, or chosen in the browser's own calendar or clock, which phones open at once. */
const momentInput = (kind: 'day' | 'time', { locale, value, attributes, min, max }: MomentControl) => html`
  <span class="mw-moment">
    <input class="mw-input" data-kind="${kind}" data-min="${min}" data-max="${max}" autocomplete="off" value="${value && KINDS[kind]!.write(value as never, locale)}" ${attributes}>
    ${icon(kind === 'day' ? calendarIcon : clockIcon)}
    <input type="${kind === 'day' ? 'date' : 'time'}" min="${min}" max="${max}" class="mw-moment__picker" tabindex="-1" aria-hidden="true">
  </span>`

/** A day or a time alone, for rows whose headings name it. `valueIn` reads it, `problemOf` says what is wrong with it. */
export const dayInput = (control: MomentControl) => momentInput('day', control)
export const timeInput = (control: MomentControl) => momentInput('time', control)

const momentField = <Values extends object>(
  kind: 'day' | 'time',
  form: Form<Values>,
  name: Names<Values, string>,
  label: string,
  { min, max, ...options }: MomentOptions = {},
) =>
  field(form, name, label, options, (attributes) =>
    momentInput(kind, { locale: form.i18n.getLocale(), value: form.values[name] as string, attributes, min, max }),
  )

/** A day, kept as "2026-05-16". */
export const dayField = <Values extends object>(
  form: Form<Values>,
  name: Names<Values, Day>,
  label: string,
  options?: MomentOptions,
) => momentField('day', form, name, label, options)

/** A time of the day, kept as "09:00". */
export const timeField = <Values extends object>(
  form: Form<Values>,
  name: Names<Values, string>,
  label: string,
  options?: MomentOptions,
) => momentField('time', form, name, label, options)

/** One of a few; many are a case for `comboboxField`. */
export const selectField = <Values extends object>(
  form: Form<Values>,
  name: Names<Values, string>,
  label: string,
  { choices, ...options }: FieldOptions & { choices: readonly Option[] },
) =>
  field(
    form,
    name,
    label,
    options,
    (attributes) => html`
      <select class="mw-input" ${attributes}>
        ${choices.map(({ value, label }) => html`<option value="${value}" ${value === form.values[name] && html`selected`}>${label}</option>`)}
      </select>`,
  )

/**
 * One of many, found by typing. `bindComboboxes` says where the choices come from; the value is the whole choice, or null.
 */
export function comboboxField<Values extends object>(
  form: Form<Values>,
  name: Names<Values, Option | null>,
  label: string,
  options: FieldOptions = {},
) {
  const chosen = form.values[name] as Option | null
  return field(
    form,
    name,
    label,
    options,
    (attributes) => html`
      <input class="mw-input mw-combobox" role="combobox" aria-autocomplete="list" aria-expanded="false" data-value="${chosen?.value}" value="${chosen?.label}"
        autocomplete="off" autocapitalize="none" spellcheck="false" ${attributes}>`,
  )
}

/** Several of a few, as chips; with `isList` one below the other, in a list that scrolls when it is long. */
export function choicesField<Values extends object>(
  form: Form<Values>,
  name: Names<Values, string[]>,
  label: string,
  { choices, isList, hint, disabled }: FieldOptions & { choices: readonly Option[]; isList?: boolean },
) {
  const chosen = form.values[name] as string[]
  const { described, invalid, note } = noteOf(form, name, hint)
  return html`
    <fieldset class="mw-field mw-field--wide" ${described} ${disabled && html`disabled`}>
      <legend class="mw-field__label">${label}</legend>
      <div class="${isList ? 'mw-choices' : 'mw-row'}">
        ${choices.map(
          ({ value, label }) => html`
            <label class="${isList ? 'mw-check' : 'mw-chip'}"><input type="checkbox" name="${name}" value="${value}" ${invalid} ${chosen.includes(value) && html`checked`}>${label}</label>`,
        )}
      </div>
      ${note}
    </fieldset>`
}

/** Yes or no. */
export const checkField = <Values extends object>(
  form: Form<Values>,
  name: Names<Values, boolean>,
  label: string,
  { disabled }: Pick<FieldOptions, 'disabled'> = {},
) => html`
  <label class="mw-check"><input type="checkbox" name="${name}" ${form.values[name] && html`checked`} ${disabled && html`disabled`}>${label}</label>`
