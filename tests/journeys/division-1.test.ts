/*
 * Checks in each edition that a field of the division's first day is saved without touching its
 * neighbours. A colleague stores a place after the page has loaded, then the page saves a time,
 * and the stored day must hold both. Between them, a refused club number must not disturb what is
 * being typed in the next field.
 */
import { describe, expect, test } from 'vitest'
import { createDivision1Store } from '../../app/core/engine/division-1/division-1.store'
import { buildRuleTemplateFromRawSet } from '../../app/core/engine/rules/rule-template'
import { createTournamentStore } from '../../app/core/engine/tournaments/tournament.store'
import { sets } from '../../app/rules/catalogue'
import { rawSetOf } from '../../app/rules/raw-set'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('each field of the first division is saved alone, whatever stands or is typed beside it', async () => {
    await withDatabase((db) =>
      createTournamentStore(db).createFromRulePack({
        code: 'D1',
        name: 'D1',
        start_date: '2027-02-06',
        end_date: '2027-04-18',
        organizer_code: 'LOCAL',
        organizer_descr: 'Arc Club',
        ruleTemplate: buildRuleTemplateFromRawSet(rawSetOf(sets.find(({ file }) => file.startsWith('SetFRD12026'))!), {
          startDate: '2027-02-06',
        }),
      }),
    )
    const page = await openPage()
    await page.getByRole('heading', { level: 1 }).waitFor()
    await openScreen(page, '/ffta-d1?tournamentId=1', 'Division 1')
    const colleague = <Answer>(work: (store: ReturnType<typeof createDivision1Store>) => Promise<Answer>) =>
      withDatabase((db) => work(createDivision1Store(db)))
    // The open page was loaded before this, so saving its whole day would wipe out Lyon.
    await colleague((store) => store.saveDay(1, { day: 1, place: 'Lyon' }))

    await page.getByLabel('Start').first().fill('9:30')
    // Without the exact match, "Place 1" would also find a label such as "Place 10".
    const [first, second] = [1, 2].map((place) => page.getByLabel(`Place ${place}`, { exact: true }).first())
    await first!.focus()
    await page.keyboard.type('999')
    await page.keyboard.press('Tab')
    // Typed without waiting for the answer about 999. That answer may empty the first field alone,
    // and 1300 has to stay.
    await page.keyboard.type('1300')
    await page.getByText('Club not found in the licence base').waitFor()
    await expect.poll(() => first!.inputValue()).toBe('')
    expect(await second!.inputValue()).toBe('1300')
    const day = () => colleague(async (store) => (await store.config(1)).days[0])
    // The time comes from the page, where 9:30 was typed, and the place from the colleague; the
    // date that nobody entered stays empty.
    expect(await day()).toEqual({ day: 1, date: '', time: '09:30', place: 'Lyon' })
  })
})
