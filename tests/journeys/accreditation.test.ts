/*
 * Follows accreditation through in each edition: a badge model is saved, two archers are
 * photographed, their badges are printed and marked, and codes are checked at a gate by typing and
 * by camera. The camera is a film of one badge, written before the tests begin. The steps build on
 * each other: printing takes just those with a photo, and the refusal at the gate follows from the
 * zone chosen right before it.
 */
import { join } from 'node:path'
import { beforeAll, describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { filmAsCamera, qrCode, writeFilm } from '../support/film'
import { useFolder } from '../support/folder'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { readPrinted } from './support/printed'
import { openScreen, read } from './support/screens'

const competition = createCompetition({ archers: 12, individualEvents: 2, arrows: 0 })
Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
/**
 * These are the first three entries of twelve, so `last` is the third. The desk below expects Abel
 * before Abram, and the camera expects Zola.
 */
const [first, second, last] = competition.Entries
Object.assign(first!, { EnFirstName: 'Abel', EnName: 'Rose' })
Object.assign(second!, { EnFirstName: 'Abram', EnName: 'Paul' })
Object.assign(last!, { EnFirstName: 'Zola', EnName: 'Anne' })

/** All cameras look at the badge of the last archer. */
const film = join(useFolder(), 'badge.y4m')
// A hook at the top level runs before the tests of each edition, so the film exists by the time a
// page asks for the camera.
beforeAll(() => {
  const { EnCode, EnDivision, EnClass } = last!
  writeFilm(film, [{ code: qrCode([EnCode, EnDivision, EnClass].join('-')) }])
})

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition, { browserArguments: filmAsCamera(film) })

  test('photos are taken, badges printed, and scanned at a gate', async () => {
    await withDatabase(async (db) => {
      // The locators below look for English texts.
      await createSettingsStore(db).setSetting('locale', 'en')
      await insertCompetition(db, competition)
    })
    // Whoever stands at the gate has another clock than the server.
    const page = await openPage({ timezoneId: 'Asia/Kathmandu' })
    const { keyboard } = page
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/accreditation', 'Accreditation')
    const button = (name: string) => page.getByRole('button', { name })

    await button('New accreditation badge').click()
    await page.getByRole('switch', { name: 'Access zones' }).uncheck()
    await expectAccessible(page)
    await button('Save the model').click()
    await page.getByRole('heading', { name: 'Badge', exact: true }).waitFor()

    // Two photos by keyboard alone: who comes next in the list comes next at the desk.
    await page.getByRole('tab', { name: 'Photos' }).click()
    await page.getByRole('searchbox').focus()
    await keyboard.press('Enter')
    for (const name of ['ABEL Rose', 'ABRAM Paul']) {
      await page.getByRole('heading', { name }).waitFor()
      await read(page)
      await keyboard.press('Enter')
      // Enter goes to whatever has the focus, so the button must have it before the key is
      // pressed.
      await button('Take the photo').and(page.locator(':focus')).waitFor()
      // A video has no width until its stream has arrived, and a photo taken earlier would have no
      // picture.
      await page.waitForFunction(() => document.querySelector('video')?.videoWidth === 1280)
      await read(page)
      await keyboard.press('Enter')
    }
    await page.getByText('2 of 12 with a photo').waitFor()
    await expectAccessible(page)

    await page.getByRole('tab', { name: 'Print' }).click()
    await page.getByRole('switch', { name: 'Only those with a photo' }).check()
    const printed = await readPrinted(page, () => button('Make the PDF').click())
    expect(printed).toEqual([expect.arrayContaining(['ABEL', 'Rose', 'ABRAM', 'Paul'])])
    // A colleague corrects a name meanwhile.
    await withDatabase((db) => db.execute("UPDATE Entries SET EnFirstName = 'Abrams' WHERE EnId = ?", [second!.EnId]))
    // The PDF still says Abram, so marking takes just one of the two badges. The other stays to
    // print, which is why the next button speaks of 1.
    await button('Mark these 2 as printed').click()
    await page.getByText('Changed since the PDF was made, print again: ABRAMS Paul').waitFor()
    await page.getByText('1 to print').waitFor()
    await readPrinted(page, () => button('Make the PDF').click())
    await button('Mark these 1 as printed').click()
    await page.getByText('0 to print').waitFor()

    await page.getByRole('tab', { name: 'Entry control' }).click()
    await keyboard.type(`${first!.EnCode}\n`)
    await page.getByRole('alert').getByText('Access granted').waitFor()
    const [passage] = await withDatabase((db) => db.query<{ at: string }>('SELECT GLDateTime AS at FROM GateLog'))
    // The stored time is parsed in the page, under the gate's time zone. Kathmandu is 5:45 ahead
    // of UTC, so taking one for the other would miss by far more than the ten minutes allowed
    // here.
    expect(Math.abs(await page.evaluate((at) => Date.now() - Date.parse(at), passage!.at))).toBeLessThan(600_000)
    // The same archer was let in a moment ago; from here on the chosen zone decides.
    await page.getByRole('combobox', { name: 'This gate leads to' }).selectOption('4 · Press')
    // A barcode reader types wherever the focus is.
    await keyboard.type(`${first!.EnCode}\n`)
    await page.getByRole('alert').getByText('Access refused').waitFor()
    await page.reload()
    // The gate has to remember its zone across a reload.
    expect(await page.getByRole('combobox', { name: 'This gate leads to' }).inputValue()).toBe('4')
    await button('Scan with the camera').click()
    await page.getByRole('alert').getByText('ZOLA Anne').waitFor()
    await expectAccessible(page)
  })
})
