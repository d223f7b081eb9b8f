// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { english } from '../../../../tests/support/document-context'
import type { I18n } from '../../i18n/i18n'
import { redraw } from '../dom'
import { html } from '../html'
import { numberField } from './fields'
import { bindForm, createForm } from './form'

test('a field shows what its value was corrected to, also where that stood there before', () => {
  const form = createForm({ id: 'interval', i18n: english as unknown as I18n, values: { minutes: 1 as number | null } })
  const draw = () =>
    redraw(document.body, html`<form data-form="interval">${numberField(form, 'minutes', 'Minutes')}</form>`)
  draw()
  bindForm(document.body, form, {
    draw,
    save: () => {},
    change(_name, { minutes }) {
      // An emptied field arrives as null and counts as 1. `bindForm` reads `form.values` again
      // after this call, so replacing the whole object works.
      form.values = { minutes: Math.max(1, minutes ?? 1) }
    },
  })
  const field = document.querySelector('input')!
  // -4 is corrected to 1, which was already drawn, so a redraw that compares only markup would
  // leave -4 standing. 5 passes uncorrected.
  for (const [typed, shown] of [
    ['-4', '1'],
    ['5', '5'],
  ] as const) {
    field.value = typed
    // It must bubble, since `bindForm` listens on the body.
    field.dispatchEvent(new Event('change', { bubbles: true }))
    expect(field.value).toBe(shown)
  }
})
