/*
 * Lets two pages fill in the same final report and checks that neither overwrites the other
 * unnoticed. The laptop types an answer without leaving the field, the phone saves a different
 * one, and the laptop then has to see both and choose. Afterwards the phase is locked in the
 * database and the phone prints the report, which must combine the answers of both.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { rowOf } from '../../app/core/db/rows'
import { FinalReportQ } from '../../app/core/db/schema/ceremonies'
import { insertRows } from '../../app/core/db/statements'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { readPrinted } from './support/printed'
import { openScreen } from './support/screens'

/**
 * The competition's category and the status of each question get this same value, which ties the
 * questions to the competition.
 */
const OUTDOOR = 1

const question = (FrqId: string, FrqType: number, FrqQuestion: string, FrqOptions = '') =>
  rowOf(FinalReportQ, { FrqId, FrqType, FrqQuestion, FrqOptions, FrqStatus: OUTDOOR })

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('two judges answer one report at once, and print it after it is locked', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 4, individualEvents: 1, teamEvents: 0 })
      const today = { ToWhenFrom: localDay(), ToWhenTo: localDay(), ToCategory: OUTDOOR }
      Object.assign(competition.Tournament[0]!, today)
      await insertCompetition(db, competition)
      // The second argument sets how a question is answered: 2 gives a choice with Yes, 4 gives a
      // checkbox for each option between the bars, 1 gives a text box. The entry with -1 is a
      // heading.
      const questions = [
        question('A', -1, 'The field'),
        question('A1', 2, 'Was the field safe?'),
        question('A2', 4, 'Weather', 'Rain|Wind|Sun'),
        question('A3', 0, 'Chair of judges'),
        question('A4', 1, 'Incidents'),
      ]
      await db.transaction(insertRows('FinalReportQ', questions))
    })
    const [laptop, phone] = [await openPage(), await openPage({ viewport: { width: 390, height: 844 } })]
    for (const page of [laptop, phone]) {
      await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
      await openScreen(page, '/final-report', 'Final report')
    }
    await expectAccessible(laptop)
    const incidents = laptop.getByRole('textbox', { name: 'Incidents' })
    await incidents.pressSequentially('A broken bow')
    // Wind is ticked before Rain, yet the print must read 'Rain, Wind', in the order of the
    // options.
    await phone.getByRole('checkbox', { name: 'Wind' }).check()
    await phone.getByRole('checkbox', { name: 'Rain' }).check()
    await phone.getByRole('textbox', { name: 'Incidents' }).fill('None')
    await phone.getByRole('button', { name: 'Save' }).click()
    await phone.getByText('Saved.').waitFor()

    // The other judge has not seen that.
    await incidents.press('Tab')
    await laptop.getByRole('combobox', { name: 'Was the field safe?' }).selectOption('Yes')
    await laptop.getByText('Now: None · Yours: A broken bow').waitFor()
    // The laptop's own text stays in the field until somebody decides; the conflict must not
    // replace it.
    expect(await incidents.inputValue()).toBe('A broken bow')
    await expectAccessible(laptop)
    await laptop.getByRole('button', { name: 'Save mine' }).click()
    await laptop.getByRole('button', { name: 'Save', exact: true }).click()
    await laptop.getByText('Saved.').waitFor()

    // Written directly to the database, so the phone learns of the lock by reloading.
    await withDatabase((db) => db.execute('UPDATE Tournament SET ToBlock = ?', [0x20]))
    await phone.reload()
    await phone.getByText('This phase is locked').waitFor()
    const [texts] = await readPrinted(phone, () => phone.getByRole('button', { name: 'Print' }).click())
    // The phone's weather survives the laptop's later save. The chair of judges was left
    // unanswered and is printed as a dash.
    expect(texts).toEqual(expect.arrayContaining(['A · The field', 'Yes', 'Rain, Wind', 'A broken bow', '—']))
  })
})
