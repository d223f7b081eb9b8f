/*
 * Measures what 1,000 photos add to the time in which the photos tab opens. The setup draws one
 * portrait in the browser, then stores two competitions of equal size and gives photos to the
 * first alone. Both are measured in the same page, which goes from the records to the photos tab
 * each time.
 */
import type { Page } from 'playwright-core'
import { beforeAll } from 'vitest'
import { localDay } from '../../app/core/days'
import { insertRows } from '../../app/core/db/statements'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { openScreen } from '../journeys/support/screens'
import { createCompetition, insertCompetition } from '../support/competition'
import { benchRatio } from './support/ratio'

const ARCHERS = 1000
const [WITH, WITHOUT] = [1, 2]

const { openPage, withDatabase } = useEdition('web')
let page: Page

/** A portrait as the screen takes them, with as much in it as a camera sees. */
const takePhoto = () =>
  page.evaluate(() => {
    const canvas = document.createElement('canvas')
    Object.assign(canvas, { width: 360, height: 480 })
    const context = canvas.getContext('2d')!
    // Scatters small squares of many colours, since a plain area would shrink to far fewer bytes
    // as JPEG. Spot 10 lands at 830 % 360 = 110 and 570 % 480 = 90.
    for (let spot = 0; spot < 4000; spot++) {
      context.fillStyle = `hsl(${spot % 360} 50% ${30 + (spot % 40)}%)`
      context.fillRect((spot * 83) % 360, (spot * 57) % 480, 9, 9)
    }
    return canvas.toDataURL('image/jpeg', 0.82).replace(/^.*,/, '')
  })

beforeAll(async () => {
  page = await openPage()
  // These are the bytes of the base64 text, about a third more than the JPEG has, and the size
  // printed below is theirs.
  const photo = new TextEncoder().encode(await takePhoto())
  // It would soon ask for a copy of the database, which keeps all others from writing.
  await page.close()
  await withDatabase(async (db) => {
    // The headings and the button are looked up by their English names.
    await createSettingsStore(db).setSetting('locale', 'en')
    for (const tournamentId of [WITH, WITHOUT]) {
      const competition = createCompetition({ tournamentId, archers: ARCHERS, individualEvents: 40, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      const photos = competition.Entries.map(({ EnId }) => ({ PhEnId: EnId, PhPhoto: photo }))
      if (tournamentId === WITH) await db.transaction(insertRows('Photos', photos))
    }
  })
  console.log(`Each photo has ${Math.round(photo.length / 1000)} KB`)
  page = await openPage()
  await page.getByRole('heading', { level: 1 }).first().waitFor()
  // Opens both screens once for each competition, so that no measurement includes their very first
  // opening.
  for (const tournamentId of [WITH, WITHOUT]) {
    await openScreen(page, `/records?tournamentId=${tournamentId}`, 'Records')
    await openScreen(page, `/accreditation?tab=photos&tournamentId=${tournamentId}`, 'Accreditation')
    await page.getByRole('button', { name: 'Everyone' }).click()
  }
}, 120_000)

/** How long it takes until everybody's name is painted: the second frame begins once the first one is. */
async function openPhotos(tournamentId: number) {
  // Leaves the photos tab first: setting the hash that the page already has would open nothing.
  await openScreen(page, `/records?tournamentId=${tournamentId}`, 'Records')
  return page.evaluate(
    async ({ address, archers }) => {
      const frame = () => new Promise(requestAnimationFrame)
      // The clock runs inside the page, which keeps the calls between test and browser out of the
      // result.
      const start = performance.now()
      location.hash = address
      // Ends only when at least 1,000 elements are there at once, so the tab has to render
      // everybody and not just those in view.
      while (document.querySelectorAll('[data-photo-of]').length < archers) await frame()
      await frame()
      return performance.now() - start
    },
    { address: `#/accreditation?tab=photos&tournamentId=${tournamentId}`, archers: ARCHERS },
  )
}

benchRatio('The photos tab opened with 1,000 photos until its names are painted, against the same without any', {
  atMost: 1.5,
  work: () => openPhotos(WITH),
  baseline: () => openPhotos(WITHOUT),
})
