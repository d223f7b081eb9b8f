import { strToU8 } from 'fflate'
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { FileContent } from '../../files'
import { createClubBadgesStore } from './club-badges.store'

const JPG = Uint8Array.from([0xff, 0xd8, 0xff, 0xe0])
const PNG = Uint8Array.from([0x89, 0x50, 0x4e, 0x47])
const SVG = strToU8('<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg"/>')
/**
 * Has an svg tag as well, so it is refused only because of the html tag before it.
 */
const SIGN_IN = strToU8('<html>Wi-Fi of the sports hall <svg />')

/** The clubs of the competition. Its archers shoot in two sessions. */
const [FIRST, SECOND, THIRD] = ['1300037', '1300074', '1300111'] as const

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  // Looked up at each request, so a test can assign new answers after the store has been made.
  let answers: Record<string, Uint8Array | Error>
  let asked: string[]
  const store = createClubBadgesStore(db, {
    url: 'https://clubs.example/logo?size=l',
    async fetchFile(address) {
      // The url has a question mark already, so the format follows an ampersand, and the query is
      // 'jpg=1300037', for example.
      const [, query = ''] = address.split('&')
      asked.push(query)
      // A query without an entry gives undefined, which stands for a refused address.
      const answer = answers[query]
      if (answer instanceof Error) throw answer
      return answer
    },
  })
  const uploaded = (bytes: Uint8Array, name = 'logo'): FileContent => ({ name, type: '', bytes })
  const badges = async () =>
    (await store.getClubBadges({ tournamentId: 7 })).items.map(({ clubCode, hasJpg }) => [clubCode, hasJpg])

  beforeEach(async () => {
    answers = {}
    asked = []
    const competition = createCompetition({ tournamentId: 7, archers: 24 })
    // One archer alone shoots in the second session, so that session has a single club.
    for (const row of competition.Qualifications) if (row.QuId === 70_001) row.QuSession = 2
    await insertCompetition(db, competition)
  })

  test('each club gets the first logo that the service has, and one failure holds up no other', async () => {
    // The sign-in page is passed over and the PNG taken. The third club's error comes with svg,
    // the last format asked for, and so makes it download_failed instead of not_found.
    answers = {
      [`jpg=${FIRST}`]: SIGN_IN,
      [`png=${FIRST}`]: PNG,
      [`svg=${SECOND}`]: SVG,
      [`svg=${THIRD}`]: new Error('fetch failed'),
    }
    expect(await store.syncClubBadges({ tournamentId: 7 })).toEqual({
      ok: false,
      summary: { total: 3, existing: 0, downloaded: 2, skipped: 0, failed: 1 },
      items: [
        { clubCode: FIRST, status: 'downloaded', format: 'png' },
        { clubCode: SECOND, status: 'downloaded', format: 'svg' },
        { clubCode: THIRD, status: 'failed', error: 'download_failed' },
      ],
    })
    expect(await badges()).toEqual([
      [FIRST, true],
      [SECOND, false],
    ])

    asked = []
    expect((await store.syncClubBadges({ tournamentId: 7 })).summary).toMatchObject({ existing: 2, failed: 1 })
    // Clubs with a badge cause no request at all; the one that failed is asked for in all three
    // formats again.
    expect(asked).toEqual(['jpg', 'png', 'svg'].map((format) => `${format}=${THIRD}`))
    expect((await store.syncClubBadges({ tournamentId: 7, force: true })).summary).toMatchObject({ downloaded: 2 })
  })

  test('only the clubs of a session are asked for', async () => {
    const { items } = await store.syncClubBadges({ tournamentId: 7, sessionId: 2 })
    expect(items).toEqual([{ clubCode: FIRST, status: 'failed', error: 'not_found' }])
  })

  test('clubs of other federations have no service in a competition abroad', async () => {
    await db.execute("UPDATE Tournament SET ToIocCode = 'BEL'")
    await db.execute("UPDATE Countries SET CoIocCode = 'FRA' WHERE CoCode = ?", [SECOND])
    const { items } = await store.syncClubBadges({ tournamentId: 7 })
    // The second club brings its own FRA and is asked for, though nothing is found. The others
    // have neither a code of that federation nor a host of it.
    expect(items.map(({ status }) => status)).toEqual(['skipped', 'failed', 'skipped'])
  })

  test('an upload takes the place of whatever was there', async () => {
    const club = { tournamentId: 7, clubCode: FIRST }
    await store.uploadClubBadge({ ...club, file: uploaded(SVG) })
    // The other federation makes no second badge, as the row is found by competition and club code
    // alone.
    await store.uploadClubBadge({ ...club, file: uploaded(JPG), iocCode: 'BEL' })
    expect(await store.getClubBadge(FIRST, club)).toMatchObject({ type: 'image/jpeg' })
    for (const [file, message] of [
      [uploaded(SIGN_IN, 'logo.png'), 'registration.clubBadges.unsupportedFile'],
      [uploaded(new Uint8Array(1024 * 1024 + 1)), 'registration.clubBadges.fileTooLarge'],
    ] as const) {
      await expect(store.uploadClubBadge({ ...club, file })).rejects.toThrow(message)
    }
    expect(await badges()).toEqual([[FIRST, true]])
    await store.deleteClubBadge(FIRST, club)
    expect(await badges()).toEqual([])
  })
})
