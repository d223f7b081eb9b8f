/*
 * Tests the administration of accounts and what people do with their own, through HTTP requests to
 * a web server on a test database, once for each dialect. Browsers keep their session between
 * requests, while requests sent straight through the server carry only the headers given to them.
 * Stores are used directly to prepare what a test needs and to look at what a request left behind.
 * Anna, set up before each test, is the administrator that the others start from.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { type Browser, createBrowser } from '../../../../../tests/support/browser'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useWebServer } from '../../../../../tests/support/web-server'
import { rowOf } from '../../../../core/db/rows'
import { Tournament } from '../../../../core/db/schema/competition'
import { insertRows } from '../../../../core/db/statements'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createRolesStore } from '../roles/roles.store'
import { createAccountLinksStore } from './account-links.store'
import { createAccountsStore } from './accounts.store'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const server = useWebServer(db)
  const accounts = createAccountsStore(db)
  const rolesStore = createRolesStore(db)
  const tokens = createAppTokensStore(db)
  let owner: Browser
  // Setup also signs this browser in. Anna is then the only account and the only enabled
  // administrator, which the tests on counts and on the last administrator rely on.
  beforeEach(async () => {
    owner = createBrowser(server)
    await owner.send('POST', '/auth/setup', { user: 'anna', password: 'x' })
  })
  // The spaces around the name show that it is trimmed. The same object serves as the body of a
  // login, which reads only user and password.
  const BERTA = { user: 'berta', name: ' Berta Süd ', password: 'secret', enabled: true }

  test('an account that was open for long gives nobody back what a colleague has taken away', async () => {
    await owner.send('POST', '/auth/users', BERTA)
    // What the administrator saw on opening the account. Sent along as "was", it is compared with
    // what is stored at the time of saving.
    const was = { name: 'Berta Süd', enabled: true, authAdmin: false }
    // This save still matches what is stored and disables Berta. The next one claims that she was
    // enabled, so it would give her access back unnoticed, and gets 409.
    await owner.send('PUT', '/auth/users/berta', { ...was, enabled: false, was })
    const renamed = { ...was, name: 'Berta', was }
    expect(await owner.send('PUT', '/auth/users/berta', renamed)).toMatchObject({
      status: 409,
      error: { code: 'CHANGED_MEANWHILE' },
    })
    const rules = [{ pattern: '*', featureRules: [{ feature: 14, subFeature: 'marwen', level: 2 }] }]
    await owner.send('PUT', '/auth/users/berta', { ...was, rules })
    // Takes the rules as the server returns them, since that is the form a client sends back in
    // "was". Berta comes second in the list, after Anna.
    const { rules: seen } = (await owner.send('GET', '/auth/users')).data.items[1]
    const opened = { ...was, rules: seen, was: { ...was, rules: seen } }
    expect(await owner.send('PUT', '/auth/users/berta', { ...opened, name: 'Berta' })).toMatchObject({ status: 200 })
    // Puts the name back to "Berta Süd" as well, so that the rules are the only difference left
    // between "was" and the stored account when the next save is refused.
    await owner.send('PUT', '/auth/users/berta', { ...was, rules: [] })
    expect(await owner.send('PUT', '/auth/users/berta', opened)).toMatchObject({ status: 409 })

    await owner.send('DELETE', '/auth/users/berta')
    // A password is all that a new account would need, yet a save of an account that was open
    // before its deletion must not bring it back.
    expect(await owner.send('PUT', '/auth/users/berta', { ...renamed, password: 'x' })).toMatchObject({ status: 409 })
    expect(await accounts.find('berta')).toBeUndefined()
  })

  test('an administrator creates, changes and deletes accounts', async () => {
    // Rules arrive in several spellings and are stored in one. The empty pattern becomes "*",
    // level 7 is cut to 2, and feature 0 and the unreadable "x" are dropped. "T27*" and "t27*" are
    // one pattern, so their features are joined: "14|marwen.results|1" and "3|pEntries|2" give
    // "14|marwen.results|1#3|pEntries|2".
    const created = await owner.send('POST', '/auth/users', {
      ...BERTA,
      rules: [
        {
          pattern: '',
          featureRules: [
            { feature: 5, subFeature: '', level: 7 },
            { feature: 0, level: 2 },
          ],
        },
        { pattern: 'T27*', features: '14|marwen.results|1#x' },
        { pattern: 't27*', rules: [{ featureId: 3, subfeature: 'pEntries', level: 2 }] },
      ],
    })
    expect(created).toEqual({
      status: 200,
      ok: true,
      meta: {},
      data: {
        user: 'berta',
        name: 'Berta Süd',
        enabled: true,
        authAdmin: false,
        rules: [
          { pattern: '*', features: '5||2', featureRules: [{ feature: 5, subFeature: '', level: 2 }] },
          {
            pattern: 'T27*',
            features: '14|marwen.results|1#3|pEntries|2',
            featureRules: [
              { feature: 14, subFeature: 'marwen.results', level: 1 },
              { feature: 3, subFeature: 'pEntries', level: 2 },
            ],
          },
        ],
      },
    })
    const berta = createBrowser(server)
    expect((await berta.send('POST', '/auth/login', BERTA)).data.access.features).toMatchObject({
      results: true,
      settings: false,
    })
    expect(await berta.send('GET', '/auth/users')).toMatchObject({ status: 403, error: { code: 'FORBIDDEN' } })

    // The login in the path decides: "anna" in the body renames nobody. Rules that are left out
    // are removed, not kept.
    const changed = { user: 'anna', name: 'Berta', enabled: true }
    expect(await owner.send('PUT', '/auth/users/berta', changed)).toMatchObject({ data: { user: 'berta', rules: [] } })
    expect((await owner.send('GET', '/auth/users')).data.items).toMatchObject([
      { user: 'anna' },
      { user: 'berta', name: 'Berta' },
    ])
    // The change brought no password, so the stored hash still equals the one in Berta's session
    // and she stays signed in. Once the account is gone, the same session counts for nothing.
    expect(await berta.send('GET', '/auth/me')).toMatchObject({ data: { authenticated: true } })
    expect(await owner.send('DELETE', '/auth/users/berta')).toMatchObject({ data: { ok: true } })
    expect(await berta.send('GET', '/auth/me')).toMatchObject({ data: { authenticated: false } })
  })

  test.each([
    [{ user: ' ' }, 'User is required.'],
    [{ user: 'a'.repeat(17) }, 'User must be 16 characters or less.'],
    [{ user: 'carl' }, 'Password is required for new users.'],
  ])('%j makes no account', async (body, message) => {
    // These refusals come out as internal errors, so the log is silenced to keep expected failures
    // out of the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(await owner.send('POST', '/auth/users', body)).toMatchObject({
      status: 500,
      error: { code: 'INTERNAL_ERROR', message },
    })
    // Anna alone: nothing was stored before the refusal.
    expect(await accounts.listUsers()).toHaveLength(1)
  })

  test('a new account takes the place of none that exists', async () => {
    // Differs from the existing login only in its capital letter, which is enough to count as
    // taken.
    const anna = { user: 'Anna', password: 'other', isNew: true }
    expect(await owner.send('POST', '/auth/users', anna)).toMatchObject({ status: 409, error: { code: 'LOGIN_TAKEN' } })
    // Had the request overwritten Anna's account, the password "other" would have ended this
    // session.
    expect(await owner.send('GET', '/auth/me')).toMatchObject({ data: { user: { authAdmin: true } } })
  })

  test('the last enabled administrator stays', async () => {
    // Berta is an administrator but disabled, so she does not count. Anna can then be neither
    // deleted, disabled nor demoted until Berta is enabled below.
    await owner.send('POST', '/auth/users', { ...BERTA, authAdmin: true, enabled: false })
    for (const [method, body] of [
      ['DELETE', undefined],
      ['PUT', { enabled: false, authAdmin: true }],
      ['PUT', { enabled: true, authAdmin: false }],
    ] as const) {
      expect(await owner.send(method, '/auth/users/anna', body)).toMatchObject({
        status: 409,
        error: { code: 'LAST_ADMIN' },
      })
    }
    await owner.send('PUT', '/auth/users/berta', { enabled: true, authAdmin: true })
    expect(await owner.send('DELETE', '/auth/users/anna')).toMatchObject({ status: 200 })
  })

  test('of two administrators who remove each other, one stays', async () => {
    await owner.send('POST', '/auth/users', { ...BERTA, authAdmin: true })
    const berta = createBrowser(server)
    await berta.send('POST', '/auth/login', BERTA)
    // Sent together, both requests could find two administrators and each remove one. Accounts
    // must be changed one after the other, so that the second request meets the result of the
    // first.
    await Promise.all([owner.send('DELETE', '/auth/users/berta'), berta.send('DELETE', '/auth/users/anna')])
    expect(await accounts.enabledAdminCount()).toBe(1)
  })

  test('people delete their own accounts, and the last administrator opens the installation by it', async () => {
    await owner.send('POST', '/auth/users', BERTA)
    const berta = createBrowser(server)
    await berta.send('POST', '/auth/login', BERTA)
    expect(await berta.send('DELETE', '/auth/me')).toMatchObject({
      data: { deleted: 'berta', authDisabled: false, session: { authenticated: false } },
    })
    // The refusal must also undo the deletion, which is made before the remaining administrators
    // are counted. The confirmed request that follows still finds Anna signed in and deletes her.
    expect(await owner.send('DELETE', '/auth/me')).toMatchObject({ status: 409, error: { code: 'LAST_ADMIN' } })
    expect(await owner.send('DELETE', '/auth/me', { confirmDisableAuth: true })).toMatchObject({
      data: { deleted: 'anna', authDisabled: true, session: { authRequired: false } },
    })
  })

  test('people look after their own rights and phones, in a browser alone', async () => {
    await owner.send('POST', '/auth/users', BERTA)
    await db.transaction(insertRows('Tournament', [rowOf(Tournament, { ToId: 1, ToCode: 'T1', ToName: 'Spring' })]))
    // A role given this way makes the account a managed one, and is where the level 2 for results
    // in the profile comes from.
    await rolesStore.set({ user: 'berta', tournamentId: 1, roles: ['scoring'], by: 'anna' })
    const berta = createBrowser(server)
    await berta.send('POST', '/auth/login', BERTA)

    const { code } = (await berta.send('POST', '/auth/me/pairing-code')).data
    // The phone redeems the code without any session. From here on its token is all that it has.
    const { token, tokenId } = (await server.send('POST', '/app/pair', { code, deviceLabel: 'Phone' })).data
    expect((await berta.send('GET', '/auth/me/profile')).data).toMatchObject({
      user: { user: 'berta', authAdmin: false, marwenLinked: false, managed: true },
      roles: [{ tournamentId: 1, code: 'T1', name: 'Spring', roles: ['scoring'], chief: false }],
      modules: { results: 2, registrations: 0, users: 0 },
      devices: [{ id: tokenId, label: 'Phone' }],
      lastAdmin: false,
    })
    const byPhone = { Authorization: `Bearer ${token}` }
    // The token is valid, but a phone must not reach the profile: this is 403 and not 401.
    expect(await server.send('GET', '/auth/me/profile', undefined, byPhone)).toMatchObject({
      status: 403,
      error: { code: 'SESSION_REQUIRED' },
    })

    const unpaired = `/auth/me/devices/${tokenId}`
    // Even an administrator unpairs only her own devices here, and learns no more than that she
    // has no such device. Berta's success afterwards shows that the phone was still paired.
    expect(await owner.send('DELETE', unpaired)).toMatchObject({ status: 404, error: { code: 'DEVICE_NOT_FOUND' } })
    expect(await berta.send('DELETE', unpaired)).toMatchObject({ data: { ok: true } })
    expect(await server.send('GET', '/app/me', undefined, byPhone)).toMatchObject({ status: 401 })

    // With sign-in off a browser acts for nobody in particular, so there is no profile to show,
    // although Berta had signed in before.
    await owner.send('POST', '/auth/disable', {})
    expect(await berta.send('GET', '/auth/me/profile')).toMatchObject({ status: 401, error: { code: 'AUTH_REQUIRED' } })
  })

  describe('what is kept by a login', () => {
    let token = ''
    // Runs after the outer setup, so Anna is already signed in. Berta then gets one of each thing
    // that is stored under a login: a role, a link and a device, with the rule that follows from
    // the role.
    beforeEach(async () => {
      await owner.send('POST', '/auth/users', BERTA)
      await rolesStore.set({ user: 'berta', tournamentId: 0, roles: ['reader'], by: 'anna' })
      await createAccountLinksStore(db).replace('berta', 'sub-berta')
      token = (await tokens.issue('berta', 'Phone')).token
    })
    const kept = async (login: string) => ({
      rules: (await accounts.loadUserRules(login)).length,
      roles: (await rolesStore.assignmentsFor(login)).length,
      link: await createAccountLinksStore(db).isLinked(login),
      devices: (await tokens.listTokens(login)).length,
    })
    const NOTHING = { rules: 0, roles: 0, link: false, devices: 0 }

    test('follows a changed login', async () => {
      const berta = createBrowser(server)
      await berta.send('POST', '/auth/login', BERTA)
      const before = await kept('berta')
      expect(before).toEqual({ rules: 1, roles: 1, link: true, devices: 1 })
      // The answer already names the new login, so the session has moved along with the account.
      expect(await berta.send('PATCH', '/auth/account', { user: 'b.sued' })).toMatchObject({
        data: { user: { user: 'b.sued' }, roles: [{ roles: ['reader'] }] },
      })
      // Both logins are checked, because everything must be moved and not copied: whoever takes
      // "berta" next would otherwise inherit it.
      expect([await kept('b.sued'), await kept('berta')]).toEqual([before, NOTHING])
    })

    test('ends with the account, and passes to no later one', async () => {
      await owner.send('DELETE', '/auth/users/berta')
      expect(await kept('berta')).toEqual(NOTHING)
      // Plants a role under a login that has no account at this moment. Creating the account must
      // clear it, since deleting the former one could not.
      await rolesStore.set({ user: 'berta', tournamentId: 0, roles: ['reader'], by: 'anna' })
      await owner.send('POST', '/auth/users', BERTA)
      expect(await kept('berta')).toEqual(NOTHING)
    })

    test('gives roles the last word on rules', async () => {
      // Asks for level 2 on "marwen", which the reader role does not give. The answer has to show
      // the rules as stored, not as requested.
      const rules = [{ pattern: '*', features: '14|marwen|2' }]
      const saved = await owner.send('PUT', '/auth/users/berta', { ...BERTA, rules })
      expect(saved.data.rules).toEqual(await accounts.loadUserRules('berta'))
      expect(saved.data.rules[0].features).not.toContain('marwen|2')
    })

    test('lets a paired device work as the account, without a trace in the browser', async () => {
      const browser = createBrowser(server)
      await browser.send('POST', '/auth/login', { user: 'anna', password: 'x' })
      // Sends the device's token from a browser in which Anna is signed in. The token wins for
      // that request, and Anna's session is left alone.
      const signed = (path: string, method = 'GET') =>
        browser.send(method, path, undefined, { Authorization: `Bearer ${token}` })
      expect(await signed('/auth/me')).toMatchObject({ data: { user: { user: 'berta' } } })
      for (const [method, path] of [
        ['PATCH', '/auth/account'],
        ['POST', '/auth/marwen-link'],
      ] as const) {
        // Neither request has a body, so the refusal must come before any of its values are looked
        // at.
        expect(await signed(path, method)).toMatchObject({ status: 403, error: { code: 'SESSION_REQUIRED' } })
      }
      // Ends only the session that lasts for this one request. Anna is still signed in afterwards.
      expect(await signed('/auth/logout', 'POST')).toMatchObject({ data: { user: null } })
      expect(await browser.send('GET', '/auth/me')).toMatchObject({ data: { user: { user: 'anna' } } })

      // Disabling comes first, while the token can still be traced to Berta, so the message is
      // about the account. Once the token is revoked it leads to no login, and the device is told
      // to pair again.
      await owner.send('PUT', '/auth/users/berta', { ...BERTA, enabled: false })
      const refused = {
        status: 401,
        error: { code: 'APP_TOKEN_INVALID', message: 'This account is disabled on Marwen.' },
      }
      expect(await signed('/auth/me')).toMatchObject(refused)
      await tokens.revokeUser('berta')
      expect((await signed('/auth/me')).error.message).toBe(
        'This device is no longer paired with Marwen. Pair it again.',
      )
    })
  })
})
