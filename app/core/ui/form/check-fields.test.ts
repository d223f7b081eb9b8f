// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { html } from '../html'
import { problemsOf } from './check-fields'
import { dayField, numberField, textField, timeField } from './fields'
import { createForm } from './form'
import { valuesIn } from './read-fields'

/**
 * Called with two arguments, `t` takes the second as the text; with three, the second holds the
 * variables and the third the text, so `{min}` becomes 10.
 */
const i18n = {
  t: (_key: string, variables?: unknown, fallback = variables) =>
    String(fallback).replaceAll(/\{(\w+)\}/g, (_name, name) => (variables as Record<string, string>)[name]!),
  getLocale: () => 'fr' as const,
}
const form = createForm({ id: 'bow', i18n, values: { name: '', weight: null as number | null, made: '', at: '' } })

/**
 * Draws a fresh form and sets the values directly, without input events. Fields that are not named
 * stay empty.
 */
function type(typed: Record<string, string>) {
  document.body.innerHTML = html`
    <form>
      ${textField(form, 'name', 'Name', { required: true })}
      ${numberField(form, 'weight', 'Weight', { min: 10, max: 60 })}
      ${dayField(form, 'made', 'Made', { max: '2026-05-16' })}
      ${timeField(form, 'at', 'At')}
    </form>`.toString()
  for (const [name, text] of Object.entries(typed)) {
    document.querySelector<HTMLInputElement>(`[name=${name}]`)!.value = text
  }
  return document.querySelector('form')!
}

// Spaces around a text go, the French decimal comma is understood, and 3/2/25 is read day first.
test('reads what is typed as it is stored', () => {
  expect(valuesIn(type({ name: ' Marchand ', weight: '32,5', made: '3/2/25' }), 'fr')).toEqual({
    name: 'Marchand',
    weight: 32.5,
    made: '2025-02-03',
    at: '',
  })
})

// The first row stands exactly on the bounds, 10 and 16/05/2026, which are still allowed. An empty
// weight, day or time is no problem, since only the name is required.
test.each([
  [{ name: 'A', weight: '10', made: '16/05/2026', at: '9h' }, {}],
  [{}, { name: 'Fill this in.' }],
  [{ name: 'A', weight: '9,5' }, { weight: 'Between 10 and 60.' }],
  [{ name: 'A', weight: 'heavy' }, { weight: 'Write a number.' }],
  [{ name: 'A', made: '17/05/2026' }, { made: 'Not after 16/05/2026.' }],
  [{ name: 'A', at: '25:00' }, { at: 'Write a time such as 09:30.' }],
])('finds with %j the problems %j', (typed, problems) => {
  expect(problemsOf(type(typed), i18n)).toEqual(problems)
})
