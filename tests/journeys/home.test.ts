import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createCompetition, insertCompetition } from '../support/competition'
import { EDITIONS, useEdition } from './support/edition'

const [YEAR, TOMORROW] = [365, 1].map((days) => localDay(new Date(Date.now() + days * 86_400_000)))

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('opens on the next competition, and keeps to the one that the user selects instead', async () => {
    const page = await openPage()
    const title = page.getByRole('heading', { level: 1 })
    await title.waitFor()

    for (const [tournamentId, ToName, day] of [
      [1, 'Next Year', YEAR],
      [2, 'Tomorrow', TOMORROW],
    ] as const) {
      const competition = createCompetition({ tournamentId })
      Object.assign(competition.Tournament[0]!, { ToName, ToWhenFrom: day, ToWhenTo: day })
      await withDatabase((db) => insertCompetition(db, competition))
    }
    await page.reload()
    await title.filter({ hasText: 'Tomorrow' }).waitFor()

    await page.getByRole('button', { name: 'Next Year' }).click()
    await title.filter({ hasText: 'Next Year' }).waitFor()
    await page.reload()
    await title.filter({ hasText: 'Next Year' }).waitFor()
    expect(await page.getByRole('button', { name: 'Tomorrow' }).count()).toBe(1)
  })
})
