/*
 * Checks on a SQLite database that a published results book leaves out an archer who opposes
 * publication, both from its content and from the entries returned with it. The day and records
 * stores are the real ones, while plain objects take the place of the save and PDF services.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { english } from '../../../tests/support/document-context'
import { createDayStore } from '../engine/day/day.store'
import { createRecordsStore } from '../engine/records/records.store'
import { publicationChoice } from '../engine/registrations/entry-privacy.store'
import { createPrintsService } from './prints.service'

const db = useDatabase('sqlite')

test('what goes onto the internet is without the names of who opposes that', async () => {
  const competition = createCompetition({ archers: 8, individualEvents: 1, teamEvents: 0 })
  Object.assign(competition.Entries[0]!, { EnFirstName: 'SHY' })
  await insertCompetition(db, competition)
  await db.transaction([publicationChoice(db, 1, competition.Entries[0]!.EnId!, true)])
  const service = createPrintsService({
    day: createDayStore(db),
    records: createRecordsStore(db),
    saveService: { stored: (read: () => unknown) => read() },
    i18n: english,
    pdfExportService: {
      // Hands the description back as JSON instead of a PDF, so that names can be searched in it
      // as text.
      documentBytes: async (description: object, filename: string) => ({
        filename,
        bytes: JSON.stringify(description),
      }),
    },
  } as unknown as Parameters<typeof createPrintsService>[0])
  const { filename, bytes, entries } = await service.publishedFile('results-book', { tournamentId: 1 })
  expect(filename).toBe('test1-results-book.pdf')
  // Without this, the next check would pass on an empty document as well.
  expect(bytes).toContain(competition.Entries[1]!.EnFirstName)
  expect(bytes).not.toContain('SHY')
  expect(entries).toEqual(competition.Entries.slice(1).map(({ EnId }) => EnId))
})
