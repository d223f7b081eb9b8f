/*
 * Finds what is wrong with a form's fields and says it in the user's language. Each field passes
 * through a fixed order of checks, and the first that fails gives the message: missing,
 * unreadable, out of bounds, then the browser's own validity. Values are read by `valueIn` with
 * the user's locale, so bounds are compared with the value as read, not with the typed text.
 */
import type { I18n } from '../../i18n/i18n'
import { writeDay, writeTime } from '../../i18n/typed'
import { type Field, isField, KINDS, valueIn } from './read-fields'

export type FormTexts = Pick<I18n, 't' | 'getLocale'>

/**
 * The role is asked before the kind, and a field that is neither combobox, day nor time gets the
 * message for numbers.
 */
function unreadable({ dataset, role }: Field, { t, getLocale }: FormTexts) {
  const locale = getLocale()
  if (role === 'combobox') return t('form.errors.option', 'Choose one from the list.')
  if (dataset.kind === 'day') {
    const example = writeDay(`${new Date().getFullYear()}-05-16`, locale)
    return t('form.errors.day', { example }, 'Write a day such as {example}.')
  }
  if (dataset.kind === 'time') {
    return t('form.errors.time', { example: writeTime('09:30', locale) }, 'Write a time such as {example}.')
  }
  return t('form.errors.number', 'Write a number.')
}

/** Numbers compare as numbers, days and times as texts. */
function outOfBounds({ dataset }: Field, value: unknown, { t, getLocale }: FormTexts) {
  const { kind = '', min, max } = dataset
  const isNumber = kind === 'number'
  // Bounds come from the markup as texts. As texts "9" would be above "10", so numbers are
  // converted; days such as 2026-05-17 and 2026-05-16 already sort correctly.
  const bound = (text: string) => (isNumber ? Number(text) : text)
  const written = (text?: string) => (text ? KINDS[kind]!.write(bound(text) as never, getLocale()) : '')
  // An absent bound doesn't limit. A bound of zero does, because it is still the text "0" here.
  const isBelow = !!min && (value as string) < (bound(min) as string)
  const isAbove = !!max && (value as string) > (bound(max) as string)
  if (!isBelow && !isAbove) return ''
  const bounds = { min: written(min), max: written(max) }
  // With both bounds the message names the whole range, whichever side was passed: 9.5 between 10
  // and 60 gives "Between 10 and 60."
  if (min && max) return t('form.errors.range', bounds, 'Between {min} and {max}.')
  if (isNumber) {
    return isBelow ? t('form.errors.least', bounds, 'At least {min}.') : t('form.errors.most', bounds, 'At most {max}.')
  }
  return isBelow
    ? t('form.errors.notBefore', bounds, 'Not before {min}.')
    : t('form.errors.notAfter', bounds, 'Not after {max}.')
}

/** What is wrong with what stands in a field; an empty text when nothing is. */
export function problemOf(field: Field, texts: FormTexts): string {
  const { validity, dataset, title } = field
  if (validity.valueMissing) return texts.t('form.errors.missing', 'Fill this in.')
  // `undefined` means that the text could not be read, while null or an empty text means that
  // nothing was entered.
  const value = valueIn(field, texts.getLocale())
  // What is left in a search was no choice.
  if (value === undefined) return dataset.kind === 'search' ? '' : unreadable(field, texts)
  // A filled field with a kind is judged by its bounds alone; the browser's validity decides for
  // the others.
  if (dataset.kind && value !== null && value !== '') return outOfBounds(field, value, texts)
  if (validity.valid) return ''
  return title || texts.t('form.errors.mismatch', 'This does not look right.')
}

/** The problems of a form's fields, by name. */
export const problemsOf = (form: HTMLFormElement, texts: FormTexts): Record<string, string> =>
  Object.fromEntries(
    [...form.elements]
      .filter(isField)
      .map((field) => [field.name, problemOf(field, texts)])
      .filter(([, problem]) => problem),
  )
