import { groupBy } from '../../collections'
import type { Locale } from '../../i18n/locales'
import { readDay, readNumber, readTime, writeDay, writeNumber, writeTime } from '../../i18n/typed'
import { chosenIn } from './combobox'

export type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

interface Kind {
  read: (text: string, locale: Locale) => unknown
  write: (value: never, locale: Locale) => string
  /** What stands for an empty field. */
  empty: unknown
}

/** The texts that stand for something else, by what `data-kind` says of their fields. */
export const KINDS: Record<string, Kind> = {
  number: { read: readNumber, write: writeNumber, empty: null },
  day: { read: readDay, write: writeDay, empty: '' },
  time: { read: readTime, write: writeTime, empty: '' },
}

const textIn = (field: Field) => (field.type === 'password' ? field.value : field.value.trim())

/** What a field holds, as it is stored: a text, a number, a day, a choice; undefined while it cannot be read. */
export function valueIn(field: Field, locale: Locale): unknown {
  if (field.type === 'checkbox') return (field as HTMLInputElement).checked
  if (field.type === 'file') return [...(field as HTMLInputElement).files!]
  if (field.role === 'combobox') return chosenIn(field as HTMLInputElement)
  const kind = KINDS[field.dataset.kind ?? '']
  if (!kind) return textIn(field)
  return textIn(field) ? kind.read(textIn(field), locale) : kind.empty
}

export const isField = (element: Element): element is Field =>
  element.matches('input, select, textarea') && (element as Field).name !== ''

const isOneOfSeveral = (field: Field) => field.type === 'checkbox' && field.hasAttribute('value')

const isChecked = (field: Field) => (field as HTMLInputElement).checked

/** What the fields of a form hold, by name. Those that cannot be read are left out. */
export function valuesIn(form: HTMLFormElement, locale: Locale): Record<string, unknown> {
  const values: Record<string, unknown> = {}
  for (const [name, fields] of groupBy([...form.elements].filter(isField), (field) => field.name)) {
    const [field] = fields as [Field]
    const chosen = fields.filter(isChecked).map(({ value }) => value)
    if (isOneOfSeveral(field)) values[name] = chosen
    else if (field.type !== 'radio') values[name] = valueIn(field, locale)
    else values[name] = chosen[0]
  }
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
}

/** Writes what the user typed as the language does: "16/5/26" becomes "16/05/2026". */
export function tidy(field: Field, locale: Locale) {
  const kind = KINDS[field.dataset.kind ?? '']
  const value = kind && valueIn(field, locale)
  if (value || value === 0) field.value = kind!.write(value as never, locale)
}
