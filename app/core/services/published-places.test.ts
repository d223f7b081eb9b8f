/*
 * Follows one competition through three online places, the live page, the results and the results
 * book, and checks after each step what `readOnline` says of them: who is named there against his
 * will, and whether the content is old. It is one long test because each step builds on what the
 * former ones left in the database and on the server. Failures are switched on and off through
 * `online.failBy`, by kind of request where needed.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { startOnlineServices } from '../../../tests/support/online-services'
import { createPublicationStore } from '../engine/publication/publication.store'
import { publicationChoice } from '../engine/registrations/entry-privacy.store'
import { createParametersStore, createSettingsStore } from '../engine/settings/settings.store'
import { createLiveService } from './live.service'
import { createResultsSyncService } from './results-sync.service'

const db = useDatabase('sqlite')
const token = 'the-token'

let online: Awaited<ReturnType<typeof startOnlineServices>>
beforeAll(async () => {
  online = await startOnlineServices()
})
afterAll(() => online.stop())

test('all that is online is known to name somebody against his will, or to be old, whatever the services answer', async () => {
  const competition = createCompetition({ archers: 4, individualEvents: 1, teamEvents: 0 })
  const [shy, ...others] = competition.Entries
  // These two fields appear later as "SHY Ann", the name reported once she opposes publication.
  Object.assign(shy!, { EnFirstName: 'Shy', EnName: 'Ann' })
  await insertCompetition(db, competition)

  const publication = createPublicationStore(db)
  const appConfig = { liveBaseUrl: online.address, resultsBaseUrl: online.address, appVersion: '1' }
  const saveService = {
    save: (_domain: unknown, _name: unknown, [change]: [never]) => createParametersStore(db).saveParameters(change),
    stored: (read: () => unknown) => read(),
    isStored: () => Promise.resolve(true),
  } as never
  const settings = createSettingsStore(db)
  const live = createLiveService({ publication, saveService, settings, appConfig: { ...appConfig, runtime: 'web' } })
  const catalogue = createResultsSyncService({ publication, saveService, settings, appConfig })
  const link = await live.createLive({ ...({} as Parameters<typeof live.createLive>[0]), code: 'CUP' })

  const publishLive = () => live.publishSnapshot(1, link)
  const publishResults = () => catalogue.syncTournament({ tournamentId: 1, token })
  // `entries` are the ids of those whom the book names, so a caller can publish it with or without
  // Shy.
  const publishBook = (entries: number[]) => {
    const file = { title: 'Results book', fileName: 'cup-results-book.pdf', mimeType: 'application/pdf' }
    return catalogue.publishBook(1, token, async () => ({ ...file, bytes: new Uint8Array(1), entries }))
  }
  // Outdated by default, as in most of the states expected below.
  const stateOf = (named: string[], isOutdated = true) => ({ named, isOutdated })
  const everybody = competition.Entries.map(({ EnId }) => EnId!)
  // Something may be there, though nobody has said so.
  online.failBy(() => 'lost')
  await expect(publishLive()).rejects.toThrow()
  // The names are noted as unsure before sending, and no answer confirmed them. Nobody opposes
  // yet, so the list is empty, but the place counts as outdated.
  expect((await publication.readOnline(1)).live).toEqual(stateOf([]))
  online.failBy(() => undefined)
  await Promise.all([publishLive(), publishResults(), publishBook(everybody)])
  const current = { live: stateOf([], false), results: stateOf([], false), book: stateOf([], false) }
  expect(await publication.readOnline(1)).toEqual(current)

  // From here on Shy opposes publication, while all three places were last sent with her name.
  await db.transaction([publicationChoice(db, 1, shy!.EnId!, true)])
  const old = stateOf(['SHY Ann'])
  expect(await publication.readOnline(1)).toEqual({ live: old, results: old, book: old })
  online.failBy((request) => (request.startsWith('DELETE') ? 'away' : 'lost'))
  await expect(publishLive()).rejects.toThrow('live.errors.unreachable')
  await expect(publishResults()).rejects.toThrow('tournaments.results.unreachable')
  // Failed attempts change nothing here: her name was confirmed online before, and no answer says
  // that it has gone.
  expect(await publication.readOnline(1)).toEqual({ live: old, results: old, book: old })

  // Only deletions fail now. The live page and the results are replaced by a new publication, but
  // the former book has to be deleted.
  online.failBy((request) => (request.startsWith('DELETE') ? 'away' : undefined))
  await Promise.all([publishLive(), publishResults()])
  const named = others.map(({ EnId }) => EnId!)
  const kept = await publishBook(named)
  // The new book is up beside the old one, which could not be removed: two documents, one of them
  // former.
  expect([kept.documents.length, kept.former.length]).toEqual([2, 1])
  // The new book leaves Shy out, yet the book still counts as naming her while the former one is
  // online.
  expect(await publication.readOnline(1)).toEqual({ ...current, book: old })

  // The sign-in of a network lists no former books.
  online.failBy((request) => (request.startsWith('GET') ? 'sign-in' : undefined))
  await expect(publishBook(named)).rejects.toThrow('tournaments.results.unreachable')
  online.failBy(() => undefined)
  // The deletion that failed before succeeds on this publication, so one document is left and the
  // state is current again.
  expect(await publishBook(named)).toMatchObject({ documents: [{}], former: [] })
  expect(await publication.readOnline(1)).toEqual(current)

  // The book of another competition code, `cup26` and not `cup`, must survive when this
  // competition's book is replaced.
  const lastYear = { title: 'Last year', fileName: 'cup26-results-book.pdf', mimeType: 'application/pdf' }
  await catalogue.addFile(token, { ...lastYear, bytes: new Uint8Array(1) })
  expect((await publishBook(named)).documents).toMatchObject([{ title: 'Last year' }, { title: 'Results book' }])

  // A changed score makes all three places old without naming anybody, so being outdated does not
  // depend on the names.
  await db.execute('UPDATE Qualifications SET QuScore = QuScore + 1')
  const outdated = stateOf([])
  expect(await publication.readOnline(1)).toEqual({ live: outdated, results: outdated, book: outdated })
})
