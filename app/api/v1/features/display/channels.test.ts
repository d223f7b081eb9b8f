/*
 * Signs a browser in at a real web server and then sends its cookies with two plain requests, to
 * show that asking for a single channel renews the session cookie, while asking for the bare `/tv`
 * path sets none.
 */
import { expect, test } from 'vitest'
import { createBrowser } from '../../../../../tests/support/browser'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { useDatabase } from '../../../../../tests/support/databases'
import { useWebServer } from '../../../../../tests/support/web-server'
import { createTvStore } from '../../../../core/engine/display/tv.store'

const db = useDatabase('sqlite')
const server = useWebServer(db)

test('a browser that shows a channel is still signed in after a power cut', async () => {
  await insertCompetition(db, createCompetition({ archers: 2, individualEvents: 1, teamEvents: 0 }))
  await createTvStore(db).saveChannel(1, { name: 'Hall' })
  const tv = createBrowser(server)
  await tv.send('POST', '/auth/setup', { user: 'anna', name: 'Anna', password: 'à l’arc' })
  // The cookies are joined by hand because the raw `Set-Cookie` headers of the answers are what
  // the test looks at.
  const Cookie = [...tv.cookies].map((cookie) => cookie.join('=')).join('; ')
  const cookiesAfter = async (path: string) =>
    (await server.fetch(`/api/v1/tournaments/1/tv${path}`, { headers: { Cookie } })).headers.getSetCookie()
  expect(await cookiesAfter('')).toEqual([])
  // 604800 seconds are seven days.
  expect(await cookiesAfter('/channels/1')).toEqual([
    expect.stringMatching(/^marwen_session_\w+=\S+; Max-Age=604800; /),
  ])
})
