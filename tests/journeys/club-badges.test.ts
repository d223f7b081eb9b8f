/*
 * One club badge is followed in each edition from its upload, through its display on the
 * registrations screen, to its removal. The database is seeded before the page opens, and the
 * later steps build on the earlier ones, since the same button opens the dialog for uploading and
 * for deleting.
 */
import { describe, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

/**
 * The width of 9 is what the journey later looks for in the loaded image, so both have to change
 * together.
 */
const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle cx="4" cy="4" r="4"/></svg>'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test("a club's badge is uploaded, shown beside its archers, and removed", async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 6, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/registrations', 'Registrations')

    const badge = page.getByRole('button', { name: 'Edit club badge' }).first()
    const dialog = page.getByRole('dialog', { name: 'Edit club badge' })
    await badge.click()
    const buffer = Buffer.from(SVG)
    await dialog.locator('[name=file]').setInputFiles({ name: 'club.svg', mimeType: 'image/svg+xml', buffer })
    await dialog.locator('img').waitFor()
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Save' }).click()
    // An image that has not loaded has a natural width of 0, and a missing one gives undefined.
    // Reaching 9 therefore proves that the uploaded picture itself was served and drawn.
    await page.waitForFunction(() => document.querySelector<HTMLImageElement>('[data-badge] img')?.naturalWidth === 9)

    await badge.click()
    await dialog.getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('dialog', { name: 'Remove' }).getByRole('button', { name: 'Delete' }).click()
    // The locator is resolved anew at each look, so this ends only when no badge holds an image.
    await page.locator('[data-badge] img').first().waitFor({ state: 'detached' })
  })
})
