/*
 * Plays pairing by code, by account and by invitation, and then the organiser's team list, through
 * the HTTP operations, once per database dialect. The stores are used to prepare accounts and to
 * look up what an answer does not tell. Marwen's server is replaced by three account holders,
 * whose keys in the map serve as their access tokens. Expiry is tested by moving a faked `Date`
 * forward.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useMarwenServices } from '../../../../../tests/support/marwen-services'
import { useTeamServer } from '../../../../../tests/support/team'
import { readFeatureRules, type ScopedRule } from '../../../../core/engine/access/access-rules'
import { withAccountTables } from '../../lib/account-tables'
import { createAccountLinksStore } from '../auth/account-links.store'
import { createAccountsStore } from '../auth/accounts.store'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore } from './app-tokens.store'

// The small letter in ada's licence must still lead to the account 123456A, and carl has no
// licence, so that he cannot join.
useMarwenServices({
  ada: { sub: 'ada', email: 'ada@club.fr', licence: '123456a', name: 'Ada Nord' },
  bob: { sub: 'bob', email: 'bob@club.fr', licence: '654321B', name: 'Bob Sud' },
  carl: { sub: 'carl', email: 'carl@club.fr' },
})

const MINUTE = 60
const DAY = 24 * 60 * MINUTE

/** Lets the time pass that the server goes by. */
const wait = (seconds: number) => vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 1000 * seconds })
// Calls of `wait` add up, as each starts from the time already faked; without this reset the next
// test would begin in the future.
afterEach(() => {
  vi.useRealTimers()
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = withAccountTables(useDatabase(dialect))
  const { ask } = useTeamServer(db)
  const accounts = createAccountsStore(db)
  const roles = createRolesStore(db)

  const askByPhone = (token: string, request: string) =>
    ask('stranger', request, undefined, { Authorization: `Bearer ${token}` })

  describe('a phone', () => {
    const codeFor = async (user: string) => (await ask('owner', 'POST /app/pairing-codes', { user })).code as string
    const pair = (code: string, deviceLabel = '') => ask('stranger', 'POST /app/pair', { code, deviceLabel })
    // An answer without `code` counts as success, so one string tells whether the token is still
    // good and, if not, why.
    const signs = async (token: string) => (await askByPhone(token, 'GET /app/me')).code ?? 'OK'

    test('is paired by a code, as it is read aloud, and works as its account', async () => {
      const code = await codeFor('Scorer')
      // I, O, 0 and 1 are left out, as they are easily mistaken for one another.
      expect(code).toMatch(/^[A-HJ-NP-Z2-9]{8}$/)
      // A space in front, four small letters and a hyphen in the middle: the code has to be found
      // all the same.
      const paired = await pair(` ${code.slice(0, 4).toLowerCase()}-${code.slice(4)}`, 'x'.repeat(150))
      expect(paired).toMatchObject({
        user: { user: 'scorer', authAdmin: false },
        modules: { results: 2, registrations: 0, users: 0 },
        roles: [],
        assignments: [{ tournamentId: 1, roles: ['scoring'] }],
      })
      expect(await askByPhone(paired.token, 'GET /tournaments/1')).toMatchObject({ ToId: 1 })
      // The code was used up by the pairing above, although it has not expired.
      expect(await pair(code)).toMatchObject({ code: 'PAIRING_CODE_INVALID' })
      const { items } = await ask('owner', 'GET /app/tokens')
      expect(items.map(({ label }: { label: string }) => label)).toEqual(expect.arrayContaining(['x'.repeat(100)]))
    })

    test('wins alone when two use one code at once', async () => {
      const code = await codeFor('scorer')
      // All three are sent before any is answered, so they compete for the code; a check followed
      // by a separate write could let two of them through.
      const answers = await Promise.all([pair(code), pair(code), pair(code)])
      expect(answers.filter(({ token }) => token)).toHaveLength(1)
    })

    test('is refused with a code of yesterday, and for an account that is disabled', async () => {
      const code = await codeFor('scorer')
      // `wait` takes seconds, so this is 960 of them, enough to outlive a code.
      wait(16 * MINUTE)
      expect(await pair(code)).toMatchObject({ code: 'PAIRING_CODE_INVALID' })
      const other = await codeFor('scorer')
      // The second code is still fresh; the refusal comes from `issueToken`, which looks at the
      // account after the code was accepted.
      await accounts.setUserEnabled('scorer', false)
      expect(await pair(other)).toMatchObject({ code: 'ACCOUNT_DISABLED' })
    })

    test('stays paired while it is used, until somebody ends it', async () => {
      const tokens = createAppTokensStore(db)
      const { id, token } = await tokens.issue('scorer', '')
      for (let month = 0; month < 3; month++) {
        // The three steps make 87 days, while the idle token below is over after 31. Each use must
        // therefore start the count anew.
        wait(29 * DAY)
        expect(await signs(token)).toBe('OK')
      }
      await ask('owner', `DELETE /app/tokens/${id}`)
      expect(await signs(token)).toBe('APP_TOKEN_INVALID')
      const { token: idle } = await tokens.issue('scorer', '')
      const { token: left } = await tokens.issue('scorer', '')
      expect(await askByPhone(left, 'POST /app/logout')).toEqual({ ok: true })
      expect(await signs(left)).toBe('APP_TOKEN_INVALID')
      wait(31 * DAY)
      expect(await signs(idle)).toBe('APP_TOKEN_INVALID')
    })

    test('is paired still once a clock that ran far ahead is right again', async () => {
      const { token } = await createAppTokensStore(db).issue('scorer', '')
      wait(5000 * DAY)
      // Makes the server write at the false time, when the token seems unused for 5000 days. If
      // idle tokens were deleted for good on that occasion, setting the clock right could not
      // bring this one back.
      await codeFor('scorer')
      vi.useRealTimers()
      expect(await signs(token)).toBe('OK')
    })

    test('may belong to the holder of a Marwen account', async () => {
      // The username equals ada's licence, which is enough to find the account although nobody has
      // linked the two.
      await accounts.create('123456A', {}, [])
      expect(await ask('stranger', 'POST /app/token', { accessToken: 'ada' })).toMatchObject({
        user: { user: '123456A' },
      })
      // bob has a licence but no account here, and this route makes none, unlike joining by an
      // invitation.
      expect(await ask('stranger', 'POST /app/token', { accessToken: 'bob' })).toMatchObject({
        code: 'NO_LINKED_ACCOUNT',
      })
      expect(await ask('stranger', 'POST /app/token', { accessToken: 'x' })).toMatchObject({
        code: 'MARWEN_UNREACHABLE',
      })
      // Without an access token the answer is fixed; the user and the password are not looked at.
      expect(await ask('stranger', 'POST /app/token', { user: 'scorer', password: 'x' })).toMatchObject({
        code: 'PASSWORD_PAIRING_REMOVED',
      })
    })
  })

  test('a lost phone that was unpaired comes back neither by its Marwen account nor by a code that it knows', async () => {
    const invite = async () =>
      (await ask('organizer', 'POST /tournaments/1/invitations', { roles: ['reader'] })).code as string
    const known = await invite()
    const join = (code: string) => ask('stranger', 'POST /app/join', { code, accessToken: 'ada' })
    // Joining creates ada's account too; the id is kept so that the organiser can unpair just this
    // phone.
    const { tokenId } = await join(known)
    expect(await ask('stranger', 'POST /app/token', { accessToken: 'ada' })).toMatchObject({
      token: expect.any(String),
    })

    await ask('organizer', `DELETE /tournaments/1/team/devices/${tokenId}`)
    // The first round ends by pairing a phone with a fresh invitation. The second checks that this
    // new pairing opens neither of the two old ways again.
    for (const _time of ['at once', 'and once the next phone is paired']) {
      expect(await ask('stranger', 'POST /app/token', { accessToken: 'ada' })).toMatchObject({
        code: 'PAIRING_CODE_REQUIRED',
      })
      expect(await join(known)).toMatchObject({ code: 'INVITATION_INVALID' })
      expect(await join(await invite())).toMatchObject({ user: { user: '123456A' } })
    }
  })

  describe('an invitation', () => {
    // Answers a function bound to one code, so that a test can try the same invitation with
    // several people, or again after something has changed.
    const invite = async (body: object) => {
      const { code } = await ask('organizer', 'POST /tournaments/1/invitations', { roles: ['reader'], ...body })
      return (accessToken: string) => ask('stranger', 'POST /app/join', { code, accessToken })
    }
    const rolesOf = async (user: string) =>
      (await roles.assignmentsFor(user)).map((held) => [held.roles.join(), held.by])

    test('takes whoever scans it into the team', async () => {
      // 'owner' cannot be given by an invitation and is dropped without an error; the other two
      // come back in an order that is not the one asked for.
      const join = await invite({ roles: ['reader', 'referee', 'owner'], chief: true })
      expect(await join('ada')).toMatchObject({
        user: { user: '123456A', name: 'Ada Nord' },
        assignments: [{ tournamentId: 1, roles: ['referee', 'reader'], chief: true, by: 'organizer' }],
        tournament: { id: 1, code: 'TEST1' },
      })
      expect(await join('bob')).toMatchObject({ user: { user: '654321B' } })
      expect(await join('carl')).toMatchObject({ code: 'LICENCE_REQUIRED' })
      wait(16 * MINUTE)
      expect(await join('ada')).toMatchObject({ code: 'INVITATION_INVALID' })
    })

    test('adds to what somebody has, and leaves it alone where it adds nothing', async () => {
      await accounts.create('123456A', {}, [])
      await roles.set({ user: '123456A', tournamentId: 1, roles: ['referee'], by: 'officials', source: 'officials' })
      await (await invite({ roles: ['referee'] }))('ada')
      // referee was held already, so the assignment is not rewritten and `by` still names the
      // officials.
      expect(await rolesOf('123456A')).toEqual([['referee', 'officials']])
      await (await invite({ roles: ['greffe'] }))('ada')
      // greffe is new: it joins referee instead of replacing it, and `by` now names the organiser.
      expect(await rolesOf('123456A')).toEqual([['greffe,referee', 'organizer']])
    })

    test('for one person outlasts the competition, and serves nobody else', async () => {
      const join = await invite({ licence: '123456a' })
      // These are 47 hours, whereas the invitation without a licence was over after 16 minutes.
      wait(47 * 60 * MINUTE)
      expect(await join('bob')).toMatchObject({ code: 'INVITATION_NOT_FOR_YOU' })
      expect(await join('ada')).toMatchObject({ user: { user: '123456A' } })
    })

    test('for one person ends with what it gave', async () => {
      const join = await invite({ roles: ['reader', 'referee'], chief: true, licence: '123456A' })
      const path = '/tournaments/1/roles/123456A'
      await join('ada')
      // Saves the same roles and the same chief again with another name. Nothing that the
      // invitation gave is taken away, so it goes on working.
      await ask('organizer', `PUT ${path}`, { roles: ['reader', 'referee'], chief: true, name: 'Ada' })
      expect(await join('ada')).toMatchObject({ user: { user: '123456A' } })
      // Leaving out `chief` takes back one part of what was given, which is enough to end the
      // invitation although both roles remain.
      await ask('organizer', `PUT ${path}`, { roles: ['reader', 'referee'] })
      expect(await join('ada')).toMatchObject({ code: 'INVITATION_INVALID' })

      const again = await invite({ licence: '123456A' })
      // `again` has not been used by now; deleting the assignment ends it nevertheless.
      await ask('organizer', `DELETE ${path}`)
      expect(await again('ada')).toMatchObject({ code: 'INVITATION_INVALID' })
      expect(await rolesOf('123456A')).toEqual([])
    })

    test('for everybody gives nobody back what was withdrawn since', async () => {
      const join = await invite({ roles: ['scoring'] })
      const joinDesk = await invite({ roles: ['greffe'] })
      await join('ada')
      // reader replaces scoring, so scoring counts as withdrawn from ada, and the invitation that
      // gives it is closed to her.
      await ask('organizer', 'PUT /tournaments/1/roles/123456A', { roles: ['reader'] })
      expect(await join('ada')).toMatchObject({ code: 'INVITATION_INVALID' })
      // greffe was not withdrawn, so this invitation still works and adds to the reader role set
      // by hand.
      expect(await joinDesk('ada')).toMatchObject({ assignments: [{ roles: ['greffe', 'reader'] }] })
      await ask('organizer', 'DELETE /tournaments/1/roles/123456A')
      expect(await joinDesk('ada')).toMatchObject({ code: 'INVITATION_INVALID' })
      // The withdrawal concerned ada alone, so bob may use the very code that she is refused.
      expect(await join('bob')).toMatchObject({ user: { user: '654321B' } })
      // An invitation made after the withdrawal is a new decision and may give scoring again.
      expect(await (await invite({ roles: ['scoring'] }))('ada')).toMatchObject({ user: { user: '123456A' } })
    })

    test("lets in again whom the organiser's list shut out, but nobody whom the owner disabled", async () => {
      const join = await invite({})
      await join('ada')
      // An empty list of roles sends an enabled account through `shutOut`, which marks it as shut
      // out before disabling it. That mark is what sets it apart from an account that the owner
      // disabled.
      await ask('owner', 'PUT /app/team', { members: [{ licence: '123456A', roles: [] }] })
      expect(await join('ada')).toMatchObject({ user: { user: '123456A' } })

      const disabled = { name: 'Ada', enabled: false }
      await ask('owner', 'PUT /auth/users/123456A', disabled)
      expect(await join('ada')).toMatchObject({ code: 'ACCOUNT_DISABLED' })
      // What the list finds disabled stays the owner's to enable.
      await ask('owner', 'PUT /app/team', { members: [{ licence: '123456A', roles: [] }] })
      expect(await join('ada')).toMatchObject({ code: 'ACCOUNT_DISABLED' })
    })

    const create = (AclUsAuthAdmin: 0 | 1, rules: ScopedRule[] = []) =>
      accounts.create('123456A', { AclUsAuthAdmin }, rules)
    // A rule given straight to the account, not through a role. Joining has to refuse such an
    // account rather than mix roles into it.
    const byHand = { pattern: '*', featureRules: readFeatureRules('14|marwen|2') }

    test.each<[who: string, prepare: () => Promise<unknown>, code: string]>([
      ['the owner', () => create(1), 'NO_LINKED_ACCOUNT'],
      [
        'somebody who proved to be another',
        async () => {
          await create(0)
          // The account is now linked to somebody other than ada, so the matching licence number
          // no longer proves that it is hers.
          await createAccountLinksStore(db).replace('123456A', 'another')
        },
        'NO_LINKED_ACCOUNT',
      ],
      ['somebody with rights written by hand', () => create(0, [byHand]), 'UNMANAGED_ACCOUNT'],
    ])('makes nobody %s by a licence number', async (_who, prepare, code) => {
      await prepare()
      expect(await (await invite({}))('ada')).toMatchObject({ code })
      // The refusal must come before any role is written.
      expect(await rolesOf('123456A')).toEqual([])
    })
  })

  test("the app's list of the team makes, changes and shuts out accounts", async () => {
    // One member for each outcome: 'bar' and 'owner' yield no assignable role, which means
    // no_access without an account and disabled with one. The last licence has 17 characters and
    // gives no login.
    const members = [
      { licence: '123456a', name: 'Ada Nord', roles: ['registration', 'referee'] },
      { licence: '654321B', roles: ['bar'] },
      { licence: 'reader', roles: ['owner'] },
      { licence: 'owner', roles: [] },
      { licence: '12345678901234567', roles: ['results'] },
    ]
    const { items } = await ask('owner', 'PUT /app/team', { members, prune: true })
    // The first five answers follow the order of the list; after them `prune` adds the managed
    // people who were missing from it.
    expect(items.slice(0, 5)).toEqual([
      {
        licence: '123456A',
        status: 'created',
        roles: ['registration', 'referee'],
        assignedRoles: ['greffe', 'referee'],
      },
      { licence: '654321B', status: 'no_access' },
      { licence: 'reader', status: 'disabled' },
      { licence: 'owner', status: 'unmanaged' },
      { licence: '12345678901234567', status: 'invalid_licence' },
    ])
    // desk was not on the list, so pruning has ended the access as well as disabled the account.
    expect(await ask('desk', 'GET /app/me')).toMatchObject({ code: 'APP_TOKEN_INVALID' })
    const enabled = (await accounts.listUsers()).filter((account) => account.enabled).map(({ user }) => user)
    expect(enabled).toEqual(['123456A', 'owner'])
  })
})
