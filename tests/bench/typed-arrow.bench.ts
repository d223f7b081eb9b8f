import type { Page } from 'playwright-core'
import { beforeAll } from 'vitest'
import { useEdition } from '../journeys/support/edition'
import { createCompetition, insertCompetition } from '../support/competition'
import { benchRatio } from './support/ratio'
import { provideUntilPainted } from './support/until-painted'

const { openPage, withDatabase } = useEdition('web')
let many: Page
let few: Page

/** Opens the scores of a competition, to be typed by arrow. */
async function openScores(tournamentId: number) {
  const page = await openPage()
  await page.evaluate((selectedTournamentId) => {
    localStorage.setItem('marwen-shell-session', JSON.stringify({ selectedTournamentId }))
    location.hash = '#/results'
  }, tournamentId)
  await page.reload()
  await page.getByRole('button', { name: 'By arrow' }).click()
  await provideUntilPainted(page)
  return page
}

beforeAll(async () => {
  await withDatabase(async (db) => {
    await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 42, arrows: 0 }))
    await insertCompetition(db, createCompetition({ tournamentId: 2, archers: 20, arrows: 0 }))
  })
  many = await openScores(1)
  few = await openScores(2)
  await Promise.all([typeArrows(many), typeArrows(few)])
}, 120_000)

/** Types five arrows of an end, and answers how long the page was busy with them until the last one was painted. */
const typeArrows = (page: Page) =>
  page.evaluate(async () => {
    const grid = document.querySelector('[data-scores]')!
    let busy = 0
    for (const key of ['9', '8', '7', '6', '5']) {
      const press = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      busy += await window.untilPainted(() => grid.dispatchEvent(press))
    }
    return busy
  })

/** Takes the arrows back, and waits until that is saved. */
async function erase(page: Page) {
  for (let arrow = 0; arrow < 5; arrow++) await page.keyboard.press('Backspace')
  await page.waitForResponse((response) => response.url().includes('arrow-string'))
}

benchRatio('A typed arrow until it is painted, with 1,000 archers against 20', {
  atMost: 2,
  work: () => typeArrows(many),
  baseline: () => typeArrows(few),
  async before() {
    await Promise.all([erase(many), erase(few)])
  },
})
