/*
 * Drives the authentication routes through a test web server against a real database, once for
 * each dialect. Browsers made by createBrowser keep cookies between requests, so a test can play
 * the owner, a stranger and a second device side by side. Most checks send a request and then ask
 * /auth/me who is signed in, as that shows the session and not just the answer. Where a state
 * cannot be reached over HTTP, the tests write to the accounts store or drop tables directly. The
 * nested groups follow the installation: before there is an owner, with an owner, beside Ianseo,
 * and in recovery.
 */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Browser, createBrowser } from '../../../../../tests/support/browser'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useFolder } from '../../../../../tests/support/folder'
import { configWith, useWebServer } from '../../../../../tests/support/web-server'
import { openBrowserSessions } from '../../lib/browser-sessions'
import { createRolesStore } from '../roles/roles.store'
import { createAccountsStore } from './accounts.store'
import { ianseoLogin } from './ianseo-login'
import { hashPassword } from './passwords'

/**
 * The password holds an accented letter and a typographic apostrophe, so each sign-in with it also
 * proves that text outside ASCII survives the request and the hashing.
 */
const OWNER = { user: 'anna', name: 'Anna Nord', password: 'à l’arc' }
const CONNECTION = { dsn: '', user: '', pass: '' }
/**
 * Makes the unsalted hex digest that stands in for an old stored password further down.
 */
const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

// Several tests replace methods of shared objects, such as db.query and ianseoLogin. Without this
// the replacements would leak into the tests after them.
afterEach(() => vi.restoreAllMocks())

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  // Tests change this variable while the server runs. readConfig is a function that reads it at
  // each call, so the new value counts from the next reading on.
  let recoveryReset = ''
  // Two servers from one folder, each with a configuration of its own.
  const sessionFile = join(useFolder(), 'sessions.sqlite')
  // Both servers open the same session file, and the second argument tells them apart. The test
  // with two servers relies on that difference.
  const sessions = openBrowserSessions(sessionFile, 'club.json')
  const server = useWebServer(db, {
    sessions,
    // The tenant named copy exists for the test that sends X-Tenant-Id: copy with a session of the
    // main installation.
    readConfig: () => configWith({ recoveryReset, dbTenants: { copy: CONNECTION } }),
  })
  const practice = useWebServer(db, { sessions: openBrowserSessions(sessionFile, 'practice.json') })
  const accounts = createAccountsStore(db)

  const me = async (browser: Browser) => (await browser.send('GET', '/auth/me')).data
  // Gives the login, or null for a visitor. With sign-in switched off it would give 'local', the
  // virtual user.
  const signedIn = async (browser: Browser) => (await me(browser)).user?.user ?? null

  // Returns the browser whether or not the sign-in succeeded. A refusal shows when signedIn gives
  // null for it, which lets one helper serve both outcomes.
  async function signIn(user: string, password: string) {
    const browser = createBrowser(server)
    await browser.send('POST', '/auth/login', { user, password })
    return browser
  }

  describe('the first launch', () => {
    test('asks for an owner, whatever other accounts exist, and opens the screens until there is one', async () => {
      // BERTA gets no administrator flag, so the account exists and setup is still required.
      await accounts.create('BERTA', {}, [])
      const visitor = createBrowser(server)
      const before = await me(visitor)
      expect(before).toMatchObject({ authenticated: false, authRequired: true, setupRequired: true, user: null })
      expect(before.access).toMatchObject({
        features: { settings: true },
        actions: { 'users.manage': true, publishRelease: false },
      })

      expect(await visitor.send('POST', '/auth/setup', OWNER)).toMatchObject({
        data: {
          authenticated: true,
          setupRequired: false,
          user: { user: 'anna', name: 'Anna Nord', authAdmin: true, marwenLinked: false, recovery: true },
          roles: [{ tournamentId: 0, roles: ['owner'], chief: false }],
        },
      })
      // A new browser has no session. It shows that setup closed the screens to strangers, while
      // the visitor above went on as the owner.
      expect((await me(createBrowser(server))).access).toMatchObject({
        features: { settings: false },
        actions: { 'users.manage': false },
      })
    })

    // The login ' !' counts as missing, 17 characters are one too many, and 'Berta' collides with
    // the stored BERTA because case does not distinguish logins.
    test.each([
      [{ user: ' !', password: 'x' }, 'Login and password are required.'],
      [{ user: 'a'.repeat(17), password: 'x' }, 'User must be 16 characters or less.'],
      [{ user: 'Berta', password: 'x' }, 'This login is already used.'],
    ])('refuses %j', async (body, message) => {
      await accounts.create('BERTA', {}, [])
      expect(await server.send('POST', '/auth/setup', body)).toMatchObject({
        status: 400,
        error: { code: 'SETUP_FAILED', message },
      })
    })

    // The three requests run at the same time, so a check for an existing owner that is separate
    // from the creation could let two through. One account in the table at the end proves that the
    // losers left nothing behind.
    test('has one owner, of those who try at the same moment', async () => {
      const answers = await Promise.all(
        ['anna', 'berta', 'carl'].map((user) => server.send('POST', '/auth/setup', { user, password: 'x' })),
      )
      expect(answers.filter(({ ok }) => ok)).toHaveLength(1)
      const late = answers.filter(({ ok }) => !ok).map(({ error }) => error.message)
      expect(late).toEqual(Array(2).fill('Initial setup is already completed.'))
      expect(await accounts.listUsers()).toHaveLength(1)
    })

    test('makes the tables that an older database lacks', async () => {
      // The Tournament table stays here and no owner has been created yet, so the missing tables
      // are made and setup goes on. The next test drops Tournament as well, after a setup, and
      // expects a refusal.
      for (const table of ['AclUsers', 'AclUserFeatures', 'ModulesParameters']) await db.execute(`DROP TABLE ${table}`)
      const visitor = createBrowser(server)
      expect(await me(visitor)).toMatchObject({ setupRequired: true })
      expect(await visitor.send('POST', '/auth/setup', OWNER)).toMatchObject({ data: { user: { user: 'anna' } } })
    })

    test('is not a database that has lost its tables: nobody owns it anew, and who is signed in stays so', async () => {
      const owner = createBrowser(server)
      await owner.send('POST', '/auth/setup', OWNER)
      for (const table of ['Tournament', 'AclUsers', 'AclUserFeatures']) await db.execute(`DROP TABLE ${table}`)
      // A lost database must not look like a fresh one, or the next visitor could become its
      // owner. The status 503 also keeps the owner's browser from being told that it is signed
      // out.
      const lost = { status: 503, error: { reason: 'databaseLost' } }
      const visitor = createBrowser(server)
      expect(await visitor.send('GET', '/auth/me')).toMatchObject(lost)
      expect(await visitor.send('POST', '/auth/setup', { ...OWNER, user: 'eve' })).toMatchObject(lost)
      expect(await visitor.send('POST', '/auth/disable')).toMatchObject(lost)
      expect(await owner.send('GET', '/auth/me')).toMatchObject(lost)
    })

    test('may open the installation to everybody instead', async () => {
      const visitor = createBrowser(server)
      expect(await visitor.send('POST', '/auth/disable')).toMatchObject({
        data: { authenticated: true, authRequired: false, user: { user: 'local', virtual: true } },
      })
      // With sign-in off, credentials that belong to nobody are not refused; the answer says that
      // none are required.
      expect(await visitor.send('POST', '/auth/login', { user: 'x', password: 'y' })).toMatchObject({
        data: { authRequired: false },
      })
    })
  })

  describe('with an owner', () => {
    let owner: Browser
    // Setup signs in as well, so owner holds a valid session cookie from here on, and each test
    // starts with exactly this administrator.
    beforeEach(async () => {
      owner = createBrowser(server)
      await owner.send('POST', '/auth/setup', OWNER)
    })

    // The login is trimmed and compared without case, but accents count: 'ànna' is not anna. One
    // blank before the password is enough to refuse it.
    test('a login is taken in any case, with blanks around it, and the password as it is', async () => {
      expect(await signedIn(await signIn(' Anna ', OWNER.password))).toBe('anna')
      expect(await signedIn(await signIn('anna', ` ${OWNER.password}`))).toBe(null)
      expect(await signedIn(await signIn('ànna', OWNER.password))).toBe(null)
    })

    test('unknown, disabled and mistaken people get one answer', async () => {
      await owner.send('POST', '/auth/users', { user: 'carl', password: 'x', enabled: false })
      const answers = await Promise.all(
        ['anna', 'carl', 'nobody'].map((user) =>
          createBrowser(server).send('POST', '/auth/login', { user, password: 'mistaken' }),
        ),
      )
      // Compared with toEqual, so an extra field in one of the answers would fail the test. A
      // difference between the three would tell a stranger which logins exist.
      const refused = {
        status: 401,
        ok: false,
        error: { code: 'LOGIN_FAILED', message: 'Invalid login or password.' },
      }
      expect(answers).toEqual([refused, refused, refused])
    })

    test('a database that fails is not taken for a wrong password', async () => {
      vi.spyOn(console, 'error').mockImplementation(() => {})
      // The plain Error carries no code of its own, so the route does not translate it into
      // LOGIN_FAILED, and the answer is 500 where a wrong password gives 401.
      vi.spyOn(db, 'query').mockRejectedValue(new Error('gone'))
      expect(await createBrowser(server).send('POST', '/auth/login', OWNER)).toMatchObject({ status: 500 })
    })

    test('an old digest signs in once more, and gives way to a safe hash', async () => {
      await accounts.update('anna', { AclUsPwd: sha256('old') })
      expect(await signedIn(await signIn('anna', 'older'))).toBe(null)
      expect(await signedIn(await signIn('anna', 'old'))).toBe('anna')
      // A bcrypt hash of cost 10: after the prefix come 22 characters of salt and 31 of hash, 53
      // together. The wrong guess before it did not sign in, and the sign-in after it proves that
      // the new hash fits the same password.
      expect((await accounts.find('anna'))?.AclUsPwd).toMatch(/^\$2y\$10\$.{53}$/)
      expect(await signedIn(await signIn('anna', 'old'))).toBe('anna')
    })

    test('an account without a password opens to none', async () => {
      await accounts.update('anna', { AclUsPwd: '' })
      for (const password of ['', ' ', 'x']) expect(await signedIn(await signIn('anna', password))).toBe(null)
    })

    test('the session gets a new id at each sign-in, and ends at sign-out', async () => {
      // The jar holds a single cookie, so the first value is the session id. It is read before and
      // after the second sign-in to compare the two.
      const [first] = owner.cookies.values()
      await owner.send('POST', '/auth/login', OWNER)
      const [second] = owner.cookies.values()
      const stolen = createBrowser(server)
      for (const id of [first, second]) {
        // The bare name marwen_session is accepted beside the longer current one, so the id alone
        // decides. The first id is dead after the second sign-in, the second still opens the
        // account.
        stolen.cookies.set('marwen_session', id!)
        expect(await signedIn(stolen)).toBe(id === first ? null : 'anna')
      }
      expect(await owner.send('POST', '/auth/logout')).toMatchObject({ data: { authenticated: false, user: null } })
      // The copied cookie is still in the other browser, so a null there proves that the session
      // ended on the server and was not just cleared from one jar.
      expect([owner.cookies.size, await signedIn(stolen)]).toEqual([0, null])
    })

    test('another server on the same machine signs nobody out', async () => {
      const elsewhere = createBrowser(practice)
      // Cookies are not kept apart by port, so a browser sends those of one server to another on
      // the same host. Copying the jar back and forth plays this. The foreign cookie means nothing
      // to the practice server, and signing out there must leave the owner's session alone.
      for (const [name, value] of owner.cookies) elsewhere.cookies.set(name, value)
      expect(await signedIn(elsewhere)).toBe(null)
      await elsewhere.send('POST', '/auth/login', OWNER)
      expect(await signedIn(elsewhere)).toBe('anna')
      for (const [name, value] of elsewhere.cookies) owner.cookies.set(name, value)
      expect(await signedIn(owner)).toBe('anna')
      await elsewhere.send('POST', '/auth/logout')
      expect(await signedIn(owner)).toBe('anna')
    })

    test('an update signs nobody out, and whoever signs out then is', async () => {
      const [id] = owner.cookies.values()
      const phone = createBrowser(server)
      // Each former cookie name must still lead to the session. The jar is emptied first, so that
      // no other name can help. After the loop it holds the last of them, and signing out removes
      // that cookie and ends the session the owner shares.
      for (const name of sessions.formerCookies) {
        phone.cookies.clear()
        phone.cookies.set(name, id!)
        expect(await signedIn(phone)).toBe('anna')
      }
      await phone.send('POST', '/auth/logout')
      expect([phone.cookies.size, await signedIn(owner)]).toEqual([0, null])
    })

    // The cookie is valid for the main installation but bound to it. Under another tenant the same
    // browser is simply not authenticated.
    test('a session opens no copy of the installation on the same server', async () => {
      expect(await owner.send('GET', '/auth/me', undefined, { 'X-Tenant-Id': 'copy' })).toMatchObject({
        data: { authenticated: false },
      })
    })

    test('the cookie is kept from scripts and other sites, and from plain http where there is https', async () => {
      const send = (headers: Record<string, string>) =>
        server.fetch('/api/v1/auth/login', { method: 'POST', body: JSON.stringify(OWNER), headers })
      const plain = (await send({})).headers.get('Set-Cookie')
      // The id is 43 characters of base64url, the length of 32 bytes. The pattern ends right after
      // SameSite=Lax, so a Secure attribute over plain http, which would make browsers drop the
      // cookie, fails the test.
      expect(plain).toMatch(/^marwen_session_\w{8}=[\w-]{43}; Path=\/; HttpOnly; SameSite=Lax$/)
      // Under one name, who signed in over https could not sign in without.
      const secure = (await send({ 'X-Forwarded-Proto': 'https' })).headers.get('Set-Cookie')
      expect(secure).toMatch(/^marwen_session_\w{8}_https=.*; Secure/)
    })

    test('a new password ends the other sessions and keeps this one', async () => {
      // A second session of the same person, which must end with the new password while the one
      // that made the change goes on.
      const other = await signIn('anna', OWNER.password)
      const changed = await owner.send('PATCH', '/auth/account', { password: 'new' })
      expect(changed).toMatchObject({ data: { user: { user: 'anna', name: 'Anna Nord' } } })
      expect([await signedIn(owner), await signedIn(other)]).toEqual(['anna', null])
    })

    test('a new login takes along all that was kept by the old one', async () => {
      // Another administrator whose login sorts before anna. The renamed account must still be the
      // recovery account afterwards, and not lose that place to aaron. The blank name in the
      // request falls back to the new login.
      await accounts.create('aaron', { AclUsAuthAdmin: 1 }, [])
      const before = await me(owner)
      expect(await owner.send('PATCH', '/auth/account', { user: 'a.nord', name: ' ' })).toMatchObject({
        data: { user: { user: 'a.nord', name: 'a.nord', recovery: true }, rules: before.rules },
      })
      expect(await accounts.userExists('anna')).toBe(false)
    })

    test('nobody takes the login by which a colleague will be given roles', async () => {
      await accounts.create('1234567A', { AclUsPwd: await hashPassword('x') }, [])
      await createRolesStore(db).set({ user: '1234567A', tournamentId: 0, roles: ['reader'], by: 'anna' })
      const reader = await signIn('1234567A', 'x')
      // No account 7654321B exists, so this is not the refusal for a login in use. Roles can be
      // given to a login before its account exists, and whoever took it would receive them.
      // Sending one's own login again with a new name stays allowed.
      expect(await reader.send('PATCH', '/auth/account', { user: '7654321B' })).toMatchObject({ status: 400 })
      expect(await reader.send('PATCH', '/auth/account', { user: '1234567A', name: 'Ada' })).toMatchObject({
        data: { user: { user: '1234567A', name: 'Ada' } },
      })
    })

    // The same three rules as at setup. 'CARL' meets the stored carl, which again shows that case
    // does not distinguish logins.
    test.each([
      [{ user: '?' }, 'User is required.'],
      [{ user: 'a'.repeat(17) }, 'User must be 16 characters or less.'],
      [{ user: 'CARL' }, 'This login is already used.'],
    ])('an account does not become %j', async (body, message) => {
      await accounts.create('carl', {}, [])
      expect(await owner.send('PATCH', '/auth/account', body)).toMatchObject({
        status: 400,
        error: { code: 'ACCOUNT_UPDATE_FAILED', message },
      })
      expect(await signedIn(owner)).toBe('anna')
    })

    test.each([
      ['GET', '/auth/settings', 403, 'FORBIDDEN'],
      ['POST', '/auth/settings', 400, 'AUTH_SETTINGS_FAILED'],
      ['POST', '/auth/disable', 400, 'AUTH_DISABLE_FAILED'],
      ['POST', '/auth/setup', 400, 'SETUP_FAILED'],
      ['PATCH', '/auth/account', 400, 'ACCOUNT_UPDATE_FAILED'],
      ['POST', '/auth/marwen-unlink', 400, 'MARWEN_UNLINK_FAILED'],
    ])('a stranger gets no further at %s %s', async (method, path, status, code) => {
      // One body serves all the routes with a write, each reading the fields it knows. The last
      // expectation then shows that no attempt changed the installation or ended the owner's
      // session.
      const body = method === 'GET' ? undefined : { enabled: false, user: 'x', password: 'x' }
      expect(await server.send(method, path, body)).toMatchObject({ status, error: { code } })
      expect(await me(owner)).toMatchObject({ authRequired: true, user: { user: 'anna' } })
    })

    test('switches sign-in off and on', async () => {
      const counted = { accounts: 1, admins: 1, alignedFromIanseo: false }
      const save = (browser: Browser, enabled: boolean) => browser.send('POST', '/auth/settings', { enabled })
      expect(await save(owner, false)).toMatchObject({ data: { ...counted, enabled: false, marwenLogin: true } })
      // Switching sign-in off also takes the owner's cookie away, so turning it on again leaves
      // nobody signed in. The administrator account is still there, which is why setup is not
      // required.
      expect(owner.cookies.size).toBe(0)
      expect(await me(owner)).toMatchObject({ authRequired: false, user: { virtual: true } })
      expect(await save(owner, true)).toMatchObject({ data: { ...counted, enabled: true } })
      expect(await me(owner)).toMatchObject({ authRequired: true, setupRequired: false, user: null })
    })

    test('whoever turns sign-in on as an administrator goes on as that one', async () => {
      // Berta's password is right, so her refusal below comes from the missing administrator flag.
      await accounts.create('berta', { AclUsPwd: await hashPassword('arrow') }, [])
      await owner.send('POST', '/auth/settings', { enabled: false })
      const turnOn = (user: string, password: string) =>
        owner.send('POST', '/auth/settings', { enabled: true, marwenLogin: false, user, password })
      for (const [user, password] of [
        [OWNER.user, 'wrong'],
        ['berta', 'arrow'],
        ['', 'arrow'],
      ] as const) {
        expect(await turnOn(user, password)).toMatchObject({ status: 400, error: { reason: 'NO_ADMINISTRATOR' } })
      }
      // A refused request saves nothing, not even the marwenLogin: false that came with it.
      // Turning sign-in on without a proven administrator could lock everybody out.
      expect((await owner.send('GET', '/auth/settings')).data).toMatchObject({ enabled: false, marwenLogin: true })
      expect(await turnOn(OWNER.user, OWNER.password)).toMatchObject({ data: { enabled: true, marwenLogin: false } })
      expect(await signedIn(owner)).toBe('anna')
    })

    describe('beside Ianseo', () => {
      test('its login turns sign-in on again', async () => {
        await owner.send('POST', '/auth/settings', { enabled: false })
        // Marwen's own setting is off at this point. Ianseo reporting that its login is on is
        // enough to require sign-in again.
        vi.spyOn(ianseoLogin, 'ianseoUserAuth').mockResolvedValue(true)
        expect(await me(owner)).toMatchObject({ authenticated: false, authRequired: true })
      })

      test('sign-in stays on where its login cannot be turned off', async () => {
        vi.spyOn(ianseoLogin, 'ianseoUserAuth').mockResolvedValue(true)
        // Ianseo's login is on and cannot be changed. The request fails with the cause in its
        // message, and the owner stays signed in, so the setting was not switched off halfway.
        vi.spyOn(ianseoLogin, 'alignWithMarwen').mockRejectedValue(new Error('read-only'))
        expect(await owner.send('POST', '/auth/settings', { enabled: false })).toMatchObject({
          status: 400,
          error: { code: 'AUTH_SETTINGS_FAILED', message: expect.stringContaining(': read-only') },
        })
        expect(await signedIn(owner)).toBe('anna')
      })
    })

    describe('the recovery account', () => {
      const reset = (body: object) => createBrowser(server).send('POST', '/auth/recovery', body)
      const available = async () => (await server.send('GET', '/auth/recovery')).data

      beforeEach(() => {
        // One value allows one reset, so each test gets a fresh one.
        recoveryReset = `value ${Math.random()}`
      })
      afterEach(() => {
        recoveryReset = ''
      })

      test('gets one new password for each value of the configuration, of two that come together', async () => {
        // The account is disabled first. That the winner can sign in afterwards shows that a reset
        // enables it again as well.
        await accounts.setUserEnabled('anna', false)
        expect(await available()).toEqual({ resetAvailable: true, user: 'anna' })
        const answers = await Promise.all(
          ['password1', 'password2'].map((password) => reset({ password, recoveryReset })),
        )
        // Which of the two requests wins is open, so the statuses are sorted before the comparison
        // and the winning password is looked up below.
        expect(answers.map(({ status }) => status).sort()).toEqual([200, 403])
        expect(answers.find(({ status }) => status === 403).error).toEqual({
          code: 'RECOVERY_RESET_DISABLED',
          message: 'Password reset is not enabled in the configuration file.',
        })
        const won = answers[0].status === 200 ? 'password1' : 'password2'
        expect(await signedIn(await signIn('anna', won))).toBe('anna')
        expect(await available()).toEqual({ resetAvailable: false, user: null })
        // A changed value in the configuration opens the reset once more, without a restart of the
        // server.
        recoveryReset += ' next'
        expect(await available()).toEqual({ resetAvailable: true, user: 'anna' })
      })

      // Seven characters are one too few, and the length is reported even though the value is
      // missing too. With eight characters the missing or wrong value decides. In each case the
      // old password goes on working.
      test.each([
        [{ password: '1234567' }, 400, 'RECOVERY_PASSWORD_INVALID'],
        [{ password: '12345678' }, 403, 'RECOVERY_RESET_DISABLED'],
        [{ password: '12345678', recoveryReset: 'guess' }, 403, 'RECOVERY_RESET_DISABLED'],
      ])('refuses %j', async (body, status, code) => {
        expect(await reset(body)).toMatchObject({ status, error: { code } })
        expect(await signedIn(await signIn('anna', OWNER.password))).toBe('anna')
      })
    })
  })
})
