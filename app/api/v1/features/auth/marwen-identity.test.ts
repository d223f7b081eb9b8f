import { describe, expect, test } from 'vitest'
import { createBrowser } from '../../../../../tests/support/browser'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useMarwenServices } from '../../../../../tests/support/marwen-services'
import { useWebServer } from '../../../../../tests/support/web-server'
import { createAccountLinksStore } from './account-links.store'
import { createAccountsStore } from './accounts.store'

// The details matter: Anna's licence is in lower case to show that it gets upper-cased, the twin's
// `sub` differs from hers only in case, and Carl has neither a licence nor a verified address.
useMarwenServices({
  anna: { sub: 'sub-Anna', email: 'anna@club.fr', emailVerified: true, licence: '123456a', name: 'Anna Nord' },
  twin: { sub: 'SUB-ANNA', email: 'twin@club.fr', emailVerified: true },
  carl: { sub: 'sub-carl', email: 'Carl.of.the.longest-name@club.fr', name: 'Carl' },
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const server = useWebServer(db)
  const accounts = createAccountsStore(db)
  const links = createAccountLinksStore(db)
  // Each call uses a fresh browser unless one is passed, so no earlier session can explain a
  // successful sign-in.
  const signIn = async (accessToken: string, browser = createBrowser(server)) =>
    browser.send('POST', '/auth/marwen-login', { accessToken })

  async function createOwner(user = 'owner') {
    const browser = createBrowser(server)
    await browser.send('POST', '/auth/setup', { user, password: 'x' })
    return browser
  }

  test('the first owner may be the holder of a Marwen account', async () => {
    const setUp = (accessToken: string, password: string) =>
      createBrowser(server).send('POST', '/auth/setup-marwen', { accessToken, password })
    // Seven characters are too few for the recovery password, and the eight used below are enough.
    expect(await setUp('anna', '1234567')).toMatchObject({ status: 400, error: { code: 'SETUP_INVALID' } })
    // An unknown token fails at the identity lookup, before anything is created, which is why Anna
    // can still complete the setup next.
    expect(await setUp('nobody', '12345678')).toMatchObject({
      status: 409,
      error: { code: 'SETUP_FAILED', message: 'Invalid or unreachable Marwen profile (HTTP 401).' },
    })
    expect(await setUp('anna', '12345678')).toMatchObject({
      data: { user: { user: '123456A', name: 'Anna Nord', authAdmin: true, marwenLinked: true, recovery: true } },
    })
    // Anna is an administrator by now, so first launch is over for everybody else.
    expect(await setUp('carl', '12345678')).toMatchObject({ status: 409 })
    // Works through the link made during setup; the search by licence would pass over her, as it
    // finds no administrators.
    expect(await signIn('anna')).toMatchObject({ data: { user: { user: '123456A' } } })
  })

  test('without a licence the owner is called by the address', async () => {
    // Without a licence there is no profile, so the name falls back to the whole address, and the
    // login is its first part in lower case, cut to 16 characters.
    const body = { accessToken: 'carl', password: '12345678' }
    expect(await createBrowser(server).send('POST', '/auth/setup-marwen', body)).toMatchObject({
      data: { user: { user: 'carl.of.the.long', name: 'Carl.of.the.longest-name@club.fr' } },
    })
  })

  describe('a Marwen account', () => {
    // Each case holds a title, the accounts to prepare, and the login that Anna should reach, or
    // null where she must be turned away.
    const prepared: [string, () => Promise<unknown>, string | null][] = [
      ['without a local one', async () => {}, null],
      ['finds the account of its licence', () => accounts.create('123456A', {}, []), '123456A'],
      ['finds the account of its address', () => accounts.create('Anna@club.fr', {}, []), 'Anna@club.fr'],
      ['finds no disabled account', () => accounts.create('123456A', { AclUsEnabled: 0 }, []), null],
      ['finds no administrator by licence', () => accounts.create('123456A', { AclUsAuthAdmin: 1 }, []), null],
      [
        'finds no account that is linked to another',
        async () => {
          await accounts.create('123456A', {}, [])
          // The account bears Anna's licence but is no longer free, and an existing link is not
          // replaced by a sign-in.
          await links.replace('123456A', 'sub-other')
        },
        null,
      ],
    ]
    test.each(prepared)('%s', async (_case, prepare, user) => {
      await createOwner()
      await prepare()
      const answer = await signIn('anna')
      expect(answer.data?.user.user ?? null).toBe(user)
      // The link must agree with the outcome: a match is remembered for next time, and a refused
      // sign-in leaves none behind.
      expect((await links.loginOf('sub-Anna')) ?? null).toBe(user)
      if (!user) {
        const message = 'No local account is linked to this Marwen identity yet.'
        expect(answer).toMatchObject({ status: 401, error: { code: 'MARWEN_LOGIN_FAILED', message } })
      }
    })

    test('is linked by the one who is signed in, for nobody else and until it is unlinked', async () => {
      const owner = await createOwner()
      expect(await owner.send('POST', '/auth/marwen-link', { accessToken: 'anna' })).toMatchObject({
        data: { user: { marwenLinked: true } },
      })
      expect(await signIn('anna')).toMatchObject({ data: { user: { user: 'owner' } } })
      // Identities are compared with their case: a lookup that ignored it would take `SUB-ANNA`
      // for `sub-Anna` and let the twin in as the owner.
      expect(await signIn('twin')).toMatchObject({ status: 401 })

      await owner.send('POST', '/auth/users', { user: 'berta', password: 'x', enabled: true })
      const berta = createBrowser(server)
      await berta.send('POST', '/auth/login', { user: 'berta', password: 'x' })
      // Berta has a valid session and a valid token, yet the identity already belongs to the
      // owner's account, so linking is refused rather than moved.
      expect(await berta.send('POST', '/auth/marwen-link', { accessToken: 'anna' })).toMatchObject({
        status: 400,
        error: { code: 'MARWEN_LINK_FAILED' },
      })
      expect(await owner.send('POST', '/auth/marwen-unlink')).toMatchObject({ data: { user: { marwenLinked: false } } })
      // Neither remaining login, `owner` or `berta`, equals Anna's address or licence, so signing
      // in cannot bring the link back.
      expect(await signIn('anna')).toMatchObject({ status: 401 })
    })

    test('signs in only where the installation allows it', async () => {
      const owner = await createOwner()
      // Linked beforehand, so that the refusal below can only come from the setting and not from a
      // missing link.
      await owner.send('POST', '/auth/marwen-link', { accessToken: 'anna' })
      await owner.send('POST', '/auth/settings', { marwenLogin: false })
      expect(await signIn('anna')).toMatchObject({
        status: 401,
        error: { code: 'MARWEN_LOGIN_FAILED', message: expect.stringContaining('désactivée') },
      })
    })
  })
})
