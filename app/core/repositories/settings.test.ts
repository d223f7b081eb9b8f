/*
 * Checks how settings and preferences are stored and read back. The first test writes through
 * `setSetting` and reads everything again, without a competition and for competition 7. The second
 * sends preferences together with the values that their sender last saw, and expects a refusal
 * where the stored ones differ.
 */
import { expect, test } from 'vitest'
import { inBothEditions } from '../../../tests/support/editions'

inBothEditions((create) => {
  test('settings are kept as text, by competition, under their full names', async () => {
    const settings = create('settings')
    // The answer repeats the value as it was sent, `true`, whereas reading it later gives the text
    // 'true'.
    expect(await settings.setSetting('patrolGap', true)).toEqual({ settingKey: 'patrolGap', settingValue: true })
    await settings.setSetting('organizerName', 'Élan')
    await settings.setSetting('organizerName', 'Les Archers de l’Élan 🎯')
    await settings.setSetting('Competition.DefaultRulesProfile', 'FR')
    await settings.setSetting('inscriptionsAutoSyncIntervalMinutes', 30)
    // The same key under competition 7 stands beside the general one and replaces nothing.
    await settings.setSetting('organizerName', 'Invités', 7)

    expect(await settings.getAllSettings()).toEqual({
      patrolGap: 'true',
      organizerName: 'Les Archers de l’Élan 🎯',
      'Competition.DefaultRulesProfile': 'FR',
      inscriptionsAutoSyncIntervalMinutes: '30',
    })
    expect(await settings.getAllSettings(7)).toEqual({ organizerName: 'Invités' })
    expect(await settings.getStorageInfo()).toMatchObject({ storageKey: 'Marwen:0' })
  })

  test('a preference that somebody else has changed meanwhile is refused, and none beside it stored', async () => {
    const { saveParameters, getAllSettings } = create('settings')
    const choose = (values: object, was?: object) =>
      saveParameters({
        module: 'MarwenLive',
        tournamentId: 7,
        values: { ...values },
        was: was && { values: { ...was } },
      })
    expect(await choose({ Visibility: 'public', List: ['é'] })).toEqual({ ok: true, count: 2 })
    await expect(choose({ Visibility: 'none', List: [] }, { Visibility: 'team', List: ['é'] })).rejects.toMatchObject({
      status: 409,
      stored: { values: { Visibility: 'public' } },
    })
    // `undefined` in `was` says that the sender saw no value, which holds for a preference never
    // stored.
    await choose({ Delay: 10 }, { Delay: undefined })
    // Preferences belong to the module 'MarwenLive', so the settings of the same competition stay
    // empty.
    expect(await getAllSettings(7)).toEqual({})
  })
})
