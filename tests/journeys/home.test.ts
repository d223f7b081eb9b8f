/*
 * Checks which competition the start page opens on: the nearest one to come by default, and after
 * a click the selected one, also when the page is loaded again.
 */
import { describe, test } from 'vitest'
import { type Day, localDay } from '../../app/core/days'
import { createCompetition, insertCompetition } from '../support/competition'
import { EDITIONS, useEdition } from './support/edition'

/**
 * Counts in steps of 24 hours, 86,400,000 milliseconds each, and names the local day reached.
 */
const inDays = (days: number) => localDay(new Date(Date.now() + days * 86_400_000))

function competitionOn(day: Day, tournamentId: number, ToName: string) {
  const competition = createCompetition({ tournamentId })
  Object.assign(competition.Tournament[0]!, { ToName, ToWhenFrom: day, ToWhenTo: day })
  return competition
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('opens on the next competition, and keeps to the one that the user selects instead', async () => {
    const page = await openPage()
    const title = page.getByRole('heading', { level: 1 })
    await title.waitFor()

    await withDatabase(async (db) => {
      // The later competition goes in first and has the lower id, so neither explains why Tomorrow
      // is opened.
      await insertCompetition(db, competitionOn(inDays(365), 1, 'Next Year'))
      await insertCompetition(db, competitionOn(inDays(1), 2, 'Tomorrow'))
    })
    await page.reload()
    await title.filter({ hasText: 'Tomorrow' }).waitFor()

    await page.getByRole('button', { name: 'Next Year' }).click()
    await title.filter({ hasText: 'Next Year' }).waitFor()
    // Without a remembered choice, this reload would fall back to Tomorrow.
    await page.reload()
    await title.filter({ hasText: 'Next Year' }).waitFor()
    await page.getByRole('button', { name: 'Tomorrow' }).waitFor()
  })
})
