import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { rowOf } from '../../app/core/db/rows'
import { TournamentInvolved } from '../../app/core/db/schema/competition'
import { insertRow } from '../../app/core/db/statements'
import { recomputeQualificationRanking } from '../../app/core/engine/ranking/qualification-ranking.store'
import { publicationChoice } from '../../app/core/engine/registrations/entry-privacy.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { startOnlineServices } from '../support/online-services'
import { textsOf } from '../support/pdf-text'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

let online: Awaited<ReturnType<typeof startOnlineServices>>
beforeAll(async () => {
  online = await startOnlineServices()
})
afterAll(() => online.stop())

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)
  let page: Page

  beforeAll(async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 12, teamEvents: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      // Two archers are marked by name. This one opposes publication from the start; the one
      // without a club starts out named and opposes in the third test.
      competition.Entries[0]!.EnFirstName = 'Unmistakable'
      Object.assign(competition.Entries[2]!, { EnFirstName: 'Clubless', EnCountry: 0 })
      await insertCompetition(db, competition)
      const judge = rowOf(TournamentInvolved, { TiId: 1, TiTournament: 1, TiType: 5, TiCode: '123456A' })
      await db.transaction([
        insertRow('TournamentInvolved', judge),
        publicationChoice(db, 1, competition.Entries[0]!.EnId, true),
      ])
      // The ranks are computed after the rows are in, since the screens and exports below work on
      // them.
      await recomputeQualificationRanking(db, 1)
    })
    // Requests that a service worker answers would bypass the route below, and the page would keep
    // its own configuration.
    page = await openPage({ serviceWorkers: 'block' })
    const config = { resultsBaseUrl: online.address, liveBaseUrl: online.address }
    await page.route('**/page-config.js', (route) =>
      route.fulfill({ contentType: 'text/javascript', body: `MARWEN_CONFIG = ${JSON.stringify(config)}` }),
    )
    // The page was opened before the route existed, so it has to load its configuration again to
    // learn the service's address.
    await page.reload()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
  })

  test('the federation’s file is made once its maker knows who is missing', async () => {
    await openScreen(page, '/results?action=export-ffta', 'Results')
    const dialog = page.getByRole('dialog', { name: 'FFTA results file (TXT)' })
    // Twelve archers less the one without a club. The archer who opposes publication still counts
    // here.
    await dialog.getByText('11 archers are in the file.').waitFor()
    await dialog.getByText('CLUBLESS').waitFor()
    await expectAccessible(page)
    // Another level empties the file, and going back to the first fills it again, so the count
    // follows the choice without the dialog being reopened.
    await dialog.getByLabel('Level of the competition').selectOption('SP')
    await dialog.getByText('0 archers are in the file.').waitFor()
    await dialog.getByLabel('Level of the competition').selectOption('D')
    await dialog.getByText('11 archers are in the file.').waitFor()
    const download = page.waitForEvent('download')
    await dialog.getByRole('button', { name: 'Download the file' }).click()
    const file = await download
    expect(file.suggestedFilename()).toBe('AT0000000.txt')
    // Eleven of the pieces are archers and four are not, which makes 15 after splitting at the
    // line ends.
    expect(readFileSync(await file.path(), 'utf8').split('\r\n')).toHaveLength(4 + 11)
  })

  test('results go into the catalogue and onto a live page, without the name of who opposes that', async () => {
    // The service keeps one catalogue entry per token, so the edition in the token keeps the two
    // runs apart.
    const token = `the-token-${edition}`
    await openScreen(page, '/tournament?view=infos', 'General information')
    await page.getByRole('button', { name: 'Set up' }).click()
    const dialog = page.getByRole('dialog', { name: 'Online results' })
    // A refused token must leave the dialog usable: the right one is entered in the same place
    // right afterwards.
    await dialog.getByLabel('Publication token').fill('wrong')
    await dialog.getByRole('button', { name: 'Publish the results' }).click()
    await dialog.getByText('Nobody knows ….').waitFor()
    await dialog.getByLabel('Publication token').fill(token)
    await dialog.getByRole('button', { name: 'Publish the results' }).click()
    await page.getByText('12 participant(s) published across 2 event(s).').waitFor()

    const maps = ['Map 1', 'Map 2'].map((title) => ({ id: title, kind: 'link', title, url: 'https://club.example' }))
    // The links are put straight into the service before the dialog opens, as documents that this
    // page did not publish itself.
    online.catalogue.get(token)!.documents.push(...maps)
    await page.getByRole('button', { name: 'Online documents' }).click()
    const documents = page.getByRole('dialog', { name: 'Online documents' })
    await documents.getByRole('button', { name: 'Publish the results book (PDF)' }).click()
    await documents.getByText('test1-results-book.pdf').waitFor()
    await expectAccessible(page)
    // The second is pressed while the first one goes, and the others move up.
    for (const { title } of maps) await documents.getByRole('button', { name: `Delete: ${title}` }).click()
    // Waiting happens in a loop of its own; inside the loop above it would let the first deletion
    // finish before the second is pressed.
    for (const { title } of maps) await documents.getByText(title).waitFor({ state: 'detached' })
    expect(online.catalogue.get(token)!.documents.map(({ title }) => title)).toEqual(['Results book'])
    await documents.getByRole('button', { name: 'Close', exact: true }).first().click()

    // The other edition's page may already be in the service. With one there, before is 1 and
    // slice(1) leaves the page that this run creates.
    const before = online.pages.size
    await openScreen(page, '/live', 'Live')
    await page.getByRole('button', { name: 'Enable live' }).click()
    await page.getByText('Nothing published yet').waitFor()
    await page.getByRole('button', { name: 'Publish snapshot' }).click()
    await page.getByText(/^Last published/).waitFor()
    await page.getByRole('button', { name: 'Publish publicly' }).click()
    await page.getByRole('button', { name: 'Switch to preview' }).waitFor()
    await expectAccessible(page)
    // The link is stored.
    await page.reload()
    await page.getByText(/^Last published/).waitFor()

    const [live] = [...online.pages.values()].slice(before)
    expect([live!.visibility, live!.snapshots.length]).toEqual(['public', 1])
    const { results } = online.catalogue.get(token)!
    const sent = JSON.stringify([results, live!.snapshots])
    // The second name is the counter-check: it proves that names are sent in this spelling, so the
    // absence of the first one means something.
    expect([sent.includes('Unmistakable'), sent.includes('Clubless')]).toEqual([false, true])
  })

  test('whoever opposes it later is told what names him, and nobody is told what the service has not answered', async () => {
    await openScreen(page, '/registrations', 'Registrations')
    await page.getByRole('row', { name: 'CLUBLESS' }).getByRole('button').first().click()
    const card = page.getByRole('dialog', { name: 'CLUBLESS' })
    await card.getByLabel('Opposes the publication of results').check()
    // The card links to the places that still name the archer: the catalogue, the book and the
    // live page. They are put right one by one below.
    await card.getByRole('link', { name: 'Online results' }).waitFor()
    await card.getByRole('link', { name: 'Results book' }).waitFor()
    await expectAccessible(page)
    await card.getByRole('link', { name: 'Live page' }).click()
    const named = page.getByText('Live page: still named there against their will: CLUBLESS')
    await named.waitFor()

    // With its answer lost, the page cannot know whether the switch took place. It has to ask
    // instead of claiming either state, and must still ask after a reload.
    online.failBy(() => 'lost')
    await page.getByRole('button', { name: 'Switch to preview' }).click()
    await page.getByText('Preview or public?').waitFor()
    await page.reload()
    await page.getByText('Preview or public?').waitFor()
    await expectAccessible(page)
    online.failBy(() => undefined)
    await page.getByRole('button', { name: 'Publish publicly' }).click()
    await page.getByText('Public', { exact: true }).waitFor()
    // Making the page public again does not remove the name; the snapshot does, because it
    // replaces the results that were sent before the archer opposed.
    await page.getByRole('button', { name: 'Publish snapshot' }).click()
    await named.waitFor({ state: 'detached' })

    await openScreen(page, '/tournament?view=infos', 'General information')
    await page.getByText('Results book: still named there').waitFor()
    await page.getByRole('button', { name: 'Online documents' }).click()
    // Deleting alone fails now, so the new book goes up while the old one cannot be removed and
    // stays listed as a former version.
    online.failBy((request) => (request.startsWith('DELETE') ? 'away' : undefined))
    const documents = page.getByRole('dialog', { name: 'Online documents' })
    await documents.getByRole('button', { name: 'Publish the results book (PDF)' }).click()
    await documents.getByText('Former version').waitFor()
    await expectAccessible(page)
    online.failBy(() => undefined)
    // The service answers again, and the leftover is deleted by hand from its own row.
    await documents.getByRole('listitem').filter({ hasText: 'Former version' }).getByRole('button').click()
    await documents.getByText('Former version').waitFor({ state: 'detached' })
    const [book, ...others] = online.catalogue.get(`the-token-${edition}`)!.documents
    // The text is put in capitals, so the name is found however the book prints it; the number's
    // label is searched for in capitals for the same reason.
    const texts = (await textsOf(online.files.get(book!.id)!)).flat().join(' ').toUpperCase()
    expect([others.length, texts.includes('CLUBLESS'), texts.includes(`ARCHER #`)]).toEqual([0, false, true])
    await documents.getByRole('button', { name: 'Close', exact: true }).first().click()
    await page.getByText('Results book: still named there').waitFor({ state: 'detached' })
    // The catalogue's results were not published again, so their warning must outlive the one for
    // the book.
    await page.getByText('Online results: still named there').waitFor()

    // Whoever deletes the competition may take its page back first, and learns where that has failed.
    await openScreen(page, '/dashboard', 'Grand Prix')
    const question = page.getByRole('dialog', { name: 'Delete tournament' })
    // Used twice, first while the service fails and then while it answers. That the second round
    // can start at all shows that the competition outlived the first.
    async function askToDelete() {
      await page.locator('[data-role=shell-feature-actions] button').first().click()
      await page.getByText('Delete tournament').click()
      await question.getByText(/Its public page http/).waitFor()
      await question.getByLabel(/^First take the page back/).check()
      await question.getByRole('textbox').fill('TEST1')
      await question.getByRole('button', { name: 'Delete' }).click()
    }
    // Taking the page back fails, and this has to stop the deletion: otherwise the public page
    // would stay up without a competition to manage it from.
    online.failBy(() => 'away')
    await askToDelete()
    await question.getByText(/^The live service does not answer/).waitFor()
    await expectAccessible(page)
    await question.getByRole('button', { name: 'Cancel' }).click()
    online.failBy(() => undefined)
    await askToDelete()
    await page.getByText('Tournament deleted.').waitFor()
    // The newest page is this edition's. It still exists in the service but is no longer public,
    // which is what taking it back amounts to.
    expect([...online.pages.values()].at(-1)!.visibility).toBe('preview')
  })
})
