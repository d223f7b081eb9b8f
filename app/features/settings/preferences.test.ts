/*
 * Checks how the form's fields are turned back into stored settings. The table changes one field
 * of the defaults at a time and compares the complete result, so an additional setting fails as
 * much as a wrong one. The second test merges the results of all fields, as a save of the complete
 * form goes through them.
 */
import { expect, test } from 'vitest'
import { DEFAULT_SETTINGS } from '../../core/engine/settings/settings'
import { fieldsOf, type PreferenceFields, settingsFor } from './preferences'

test.each<[Partial<PreferenceFields>, object]>([
  [{ currency: '' }, { currency: 'EUR' }],
  [{ paperType: 'A3' }, { paperType: 'A3', pdfFormat: 'A3' }],
  [{ scoreCardStyle: 'style2' }, { scoreCardStyle: 'style2', scoreCardLayout: '2x2-6-RStyle' }],
  [{ scoreCardOrientation4: 'landscape' }, { scoreCardOrientation4: 'landscape', scoreCardLayout: '4x1-6-IStyle' }],
  [{ patrolGap: 'true' }, { patrolGap: true }],
  ...(
    [
      [null, 15],
      [0, 1],
      [-4, 1],
      [2.7, 2],
    ] as const
  ).map(([inscriptionsAutoSyncIntervalMinutes, minutes]): [Partial<PreferenceFields>, object] => [
    { inscriptionsAutoSyncIntervalMinutes },
    { inscriptionsAutoSyncIntervalMinutes: minutes },
  ]),
])('the field %j is stored as %j', (field, settings) => {
  // A row holds a single field, so its first key is also the name to convert.
  const [name] = Object.keys(field) as [keyof PreferenceFields]
  expect(settingsFor(name, { ...fieldsOf(DEFAULT_SETTINGS), ...field })).toEqual(settings)
})

test('all fields together take back no logo, and nothing that follows from them', () => {
  const fields = { ...fieldsOf(DEFAULT_SETTINGS), scoreCardOrientation4: 'landscape', paperType: 'A3' }
  const names = Object.keys(fields) as (keyof PreferenceFields)[]
  // Both score card fields return a layout, and the later one overwrites the earlier. They agree
  // because both are worked out from the same complete fields.
  const saved = Object.assign({}, ...names.map((name) => settingsFor(name, fields)))
  expect(saved).toMatchObject({ scoreCardLayout: '4x1-6-IStyle', pdfFormat: 'A3' })
  expect(saved).not.toHaveProperty('brandingLogoLeft')
})
