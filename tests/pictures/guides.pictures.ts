/*
 * Fills one competition into the database of a desktop edition, then saves five screens as PNG
 * files for the guides, once for each language. The languages share that database, so each run
 * stores its own locale before it opens a page. On that single page it goes through PICTURES in
 * order: load the screen, wait for its parts, prepare it, measure the parts and cut the picture to
 * them.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page, ViewportSize } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { rowOf } from '../../app/core/db/rows'
import { LookUpEntries } from '../../app/core/db/schema/participants'
import { insertRow } from '../../app/core/db/statements'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { createCompetition, insertCompetition } from '../support/competition'
import { takePicture } from './take-picture'

const IMAGES = 'app/public/docs/v0.1/images'
/**
 * The keys are also what the test stores as the locale setting.
 */
const FOLDERS = { en: IMAGES, fr: join(IMAGES, 'fr') }

/** So narrow that letters stay readable on a phone, which shows the pictures in its own width. */
const NARROW = { width: 480, height: 1000 }
const MARGIN = 1
const LARGEST = 80_000

interface Picture {
  name: string
  path: string
  /** What the picture shows, once `prepare` has run; the first of them is there before. */
  parts: string
  size?: ViewportSize
  prepare?(page: Page): Promise<unknown>
}

const PICTURES: Picture[] = [
  { name: 'dashboard', path: '/', parts: '.mw-card:has(.dashboard-steps)' },
  { name: 'tournament-setup', path: '/tournament', parts: '.tournament-tile:nth-child(n + 2):nth-child(-n + 4)' },
  {
    name: 'registrations',
    path: '/registrations',
    parts: '.registrations-search, .mw-options:popover-open',
    async prepare(page) {
      await page.locator('[name=archer]').pressSequentially('dup')
      await page.getByRole('option').first().waitFor()
    },
  },
  { name: 'field', path: '/field', parts: '.field-target, .field-dock', size: { width: 480, height: 500 } },
  {
    name: 'results',
    path: '/results',
    parts: '.results-pad__frame',
    size: { width: 1100, height: 640 },
    prepare: (page) => page.keyboard.type('312'),
  },
]

const { openPage, withDatabase } = useEdition('desktop')

beforeAll(() =>
  withDatabase(async (db) => {
    await createSettingsStore(db).setSetting('theme', 'theme-light')
    const competition = createCompetition({ archers: 22, individualEvents: 4, teamEvents: 2, arrows: 0 })
    // Of the 22 archers, the last three lose their places, so 19 stand on targets.
    for (const archer of competition.Qualifications.slice(-3)) {
      Object.assign(archer, { QuTarget: 0, QuLetter: '', QuTargetNo: '' })
    }
    competition.TargetFaces[0]!.TfName = '122 cm'
    await insertCompetition(db, competition)
    // The registrations picture types "dup" and waits for an option to appear; this family name
    // begins with it.
    const licensed = { LueCode: '398765B', LueFamilyName: 'DUPONT', LueName: 'Anne', LueCoDescr: "Arc Club d'Angers" }
    await db.transaction([insertRow('LookUpEntries', rowOf(LookUpEntries, { ...licensed, LueIocCode: 'FRA' }))])
  }),
)

/** Where the parts lie, with a little room around them. */
async function areaOf(page: Page, parts: string) {
  const boxes = await page.locator(parts).evaluateAll((elements) =>
    elements.map((element) => {
      const { left, top, right, bottom } = element.getBoundingClientRect()
      return { left, top, right, bottom }
    }),
  )
  // Boxes from 10 to 110 and from 20 to 210 give x = 9 and width = 210 + 1 - 9 = 202. Without any
  // box, Math.min returns Infinity, so a part must be on the page before this runs.
  const x = Math.min(...boxes.map(({ left }) => left)) - MARGIN
  const y = Math.min(...boxes.map(({ top }) => top)) - MARGIN
  const width = Math.max(...boxes.map(({ right }) => right)) + MARGIN - x
  const height = Math.max(...boxes.map(({ bottom }) => bottom)) + MARGIN - y
  return { x, y, width, height }
}

test.each(Object.entries(FOLDERS))('the guides get their pictures in %s', async (language, folder) => {
  mkdirSync(folder, { recursive: true })
  await withDatabase((db) => createSettingsStore(db).setSetting('locale', language))
  const page = await openPage({ isMobile: true, deviceScaleFactor: 2 })
  // The evening before the competition's day, 2026-05-16. Only the date stands still; the page's
  // timers go on.
  await page.clock.setFixedTime('2026-05-15T18:00')
  for (const { name, path, parts, size = NARROW, prepare } of PICTURES) {
    await page.setViewportSize(size)
    await page.evaluate((hash) => {
      location.hash = hash
    }, `#${path}`)
    // A new hash alone does not load the document again. The reload does, so nothing typed for the
    // picture before remains on the page.
    await page.reload()
    await page.locator(parts).first().waitFor()
    await prepare?.(page)
    // Measured after prepare, because the list of options opens only through typing.
    const png = await takePicture(page, await areaOf(page, parts))
    // Checked before writing: a picture of 80,000 bytes or more fails the test and leaves the
    // former file as it was.
    expect(png.length, name).toBeLessThan(LARGEST)
    writeFileSync(join(folder, `${name}.png`), png)
  }
})
