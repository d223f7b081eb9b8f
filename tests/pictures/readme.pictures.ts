/*
 * Takes two pictures of the web edition, one in a laptop's window and one on a phone, from the
 * same competition with light theme and English texts. The settings and rows are stored before any
 * page opens. Each picture then gets a page of its own, which its open function leads to the right
 * screen.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { BrowserContextOptions, Page } from 'playwright-core'
import { beforeAll, test } from 'vitest'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { openScreen } from '../journeys/support/screens'
import { createCompetition, insertCompetition } from '../support/competition'
import { takePicture } from './take-picture'

const { openPage, withDatabase } = useEdition('web')

beforeAll(() =>
  withDatabase(async (db) => {
    await createSettingsStore(db).setMany([
      ['theme', 'theme-light'],
      ['locale', 'en'],
    ])
    await insertCompetition(db, createCompetition())
  }),
)

const LAPTOP = { viewport: { width: 1280, height: 800 } }
const PHONE = { viewport: { width: 390, height: 800 }, hasTouch: true, isMobile: true }

async function openResults(page: Page) {
  await openScreen(page, '/results?tournamentId=1', 'Results')
}

/**
 * Needs a page with touch, since tap throws without it. The last wait holds the picture back until
 * 1A is the pressed button.
 */
async function openCard(page: Page) {
  await openScreen(page, '/zedazire?tournamentId=1', 'ZedazIre')
  await page.getByRole('navigation', { name: 'ZedazIre' }).getByRole('button', { name: 'Scan' }).tap()
  await page.getByLabel('Enter code manually').fill('@1001')
  await page.getByRole('button', { name: 'Open', exact: true }).tap()
  await page.getByRole('button', { name: '1A', pressed: true }).waitFor()
}

test.each<[string, BrowserContextOptions, (page: Page) => Promise<void>]>([
  ['laptop', LAPTOP, openResults],
  ['phone', PHONE, openCard],
])('the %s of the first page of the project', async (name, options, open) => {
  const page = await openPage({ ...options, deviceScaleFactor: 2 })
  await page.getByRole('heading', { level: 1 }).waitFor()
  await open(page)
  // Without a clip the whole viewport is taken: 1280 by 800 becomes 2560 by 1600 pixels at scale
  // 2.
  writeFileSync(join(import.meta.dirname, `${name}.png`), await takePicture(page))
})
