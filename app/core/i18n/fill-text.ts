type TextVariables = Record<string, unknown>

/** Words for one, then for any other number: "{n} {n|archer|archers}". */
const FORMS = /\{(\w+)\|([^{}|]*)\|([^{}|]*)\}/g

/** French counts 0 as one, and so does the Portuguese of Brazil. */
const isOne = (value: unknown, locale: string) =>
  new Intl.PluralRules(locale === 'pt' ? 'pt-PT' : locale).select(Number(value)) === 'one'

/** Puts the variables into a text, one after another. */
export function fillText(text: string, variables: TextVariables, locale: string): string {
  const formed = text.replaceAll(FORMS, (form, name, one, others) =>
    Object.hasOwn(variables, name) ? (isOne(variables[name], locale) ? one : others) : form,
  )
  return Object.entries(variables).reduce(
    (filled, [name, value]) =>
      filled.replaceAll(`{{${name}}}`, () => String(value)).replaceAll(`{${name}}`, () => String(value)),
    formed,
  )
}
