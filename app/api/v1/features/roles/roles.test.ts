/*
 * Plays requests about roles as named people on each database dialect and checks what follows from
 * them. A test sends a request through ask, then reads the answer, the access rules in the
 * accounts store or the assignments in the roles store. All of these work on the same db, so a
 * change made over the server shows at once in the stores. The people and competitions come from
 * useTeamServer; further accounts with rules written by hand are added where a test needs them.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { beforeEach, describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useTeamServer } from '../../../../../tests/support/team'
import { rowOf } from '../../../../core/db/rows'
import { Tournament, TournamentInvolved } from '../../../../core/db/schema/competition'
import { insertRows } from '../../../../core/db/statements'
import { readFeatureRules } from '../../../../core/engine/access/access-rules'
import type { TeamMember } from '../../../../core/engine/access/organiser-team.operations'
import { ASSIGNABLE_ROLES, shippedMatrix } from '../../../../core/engine/access/roles'
import { createAccountsStore } from '../auth/accounts.store'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { changeWithRights } from './competition-rights'
import { syncOfficials } from './officials'
import { describeGrid, matrixWith } from './role-grid'
import { createRolesStore } from './roles.store'

test('the shipped rules of each role are those of its levels', () => {
  // Sends each role's default levels back in as if the owner had typed them. The rules built from
  // them must equal the shipped ones, or merely saving an untouched grid would change what people
  // may do.
  for (const role of ASSIGNABLE_ROLES) {
    const { acl } = matrixWith({ [role]: describeGrid({}).roles[role]!.defaults }).roles[role]
    // The role stands on both sides only so that a failure tells which one differs.
    expect([role, acl]).toEqual([role, shippedMatrix.roles[role].acl])
  }
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const { ask } = useTeamServer(db)
  const accounts = createAccountsStore(db)
  const roles = createRolesStore(db)

  /** The competitions for which somebody has rules, by their codes. */
  const scopesOf = async (login: string) => (await accounts.loadUserRules(login)).map(({ pattern }) => pattern)
  // Gives one level for each rule on the module, over all patterns: [2] is one rule at level 2,
  // and [] means that no rule names the module at all.
  const levelOf = async (login: string, module: string) =>
    (await accounts.loadUserRules(login)).flatMap(({ featureRules }) =>
      featureRules.filter(({ subFeature }) => subFeature === module).map(({ level }) => level),
    )

  describe('an organiser', () => {
    test('gives a new person roles, changes and ends them', async () => {
      // The licence is typed in lower case on purpose: the answer and the stored rules must carry
      // 123456A. In the same answer manager comes back as organizer, and the name has lost its
      // outer spaces.
      const path = '/tournaments/1/roles/123456a'
      expect(
        await ask('organizer', `PUT ${path}`, { roles: ['manager', 'referee'], name: ' Ada Nord ' }),
      ).toMatchObject({
        user: '123456A',
        tournamentId: 1,
        roles: ['organizer', 'referee'],
        chief: false,
        name: 'Ada Nord',
        by: 'organizer',
      })
      expect(await scopesOf('123456A')).toEqual(['TEST1'])
      // A second PUT replaces the roles and adds nothing to them, so organizer and referee are
      // gone. The chief flag is sent as true but stored as false, because the store keeps it only
      // together with referee.
      expect(await ask('organizer', `PUT ${path}`, { roles: ['scoring'], chief: true })).toMatchObject({
        roles: ['scoring'],
        chief: false,
      })
      expect(await levelOf('123456A', 'marwen.results')).toEqual([2])
      expect(await ask('organizer', `DELETE ${path}`)).toEqual({ user: '123456A', tournamentId: 1, roles: [] })
      expect(await scopesOf('123456A')).toEqual([])
      // Ending the last role takes the rules away but leaves the account, so the person can be
      // given roles again.
      expect(await accounts.userExists('123456A')).toBe(true)
    })

    // Each row holds the login, the body and the error code expected. The last one shows that
    // adopt does not let an organiser take over an account whose access does not follow from
    // roles.
    test.each([
      ['123456A', { roles: ['owner'] }, 'OWNER_NOT_ASSIGNABLE'],
      ['123456A', { roles: ['boss'] }, 'UNKNOWN_ROLE'],
      ['12345678901234567', { roles: [] }, 'INVALID_LICENCE'],
      ['owner', { roles: ['reader'], adopt: true }, 'UNMANAGED_ACCOUNT'],
    ])('cannot give %s %j', async (user, body, code) => {
      expect(await ask('organizer', `PUT /tournaments/1/roles/${user}`, body)).toMatchObject({ code })
    })

    test('takes back no role that a colleague has withdrawn meanwhile', async () => {
      const path = 'PUT /tournaments/1/roles/scorer'
      // What the organiser saw when opening the page. It is sent along as was, so that the server
      // can tell a deliberate change from an outdated one.
      const was = { roles: ['scoring'], chief: false }
      await ask('everywhere', path, { roles: [], was })
      const added = { roles: ['scoring', 'reader'], was }
      // The organiser wants to add reader, but scoring has gone since. The answer is an error with
      // the roles now stored, and the empty scopes below prove that nothing was written, not even
      // reader.
      expect(await ask('organizer', path, added)).toMatchObject({ code: 'CHANGED_MEANWHILE', stored: { roles: [] } })
      expect(await scopesOf('scorer')).toEqual([])
    })

    test('gives a role to somebody whose rules grant nothing', async () => {
      // The account has a rule, though one without any right. It must not count as managed by
      // hand, or the organiser would get UNMANAGED_ACCOUNT here.
      await ask('owner', 'POST /auth/users', {
        user: 'new',
        password: 'x',
        rules: [{ pattern: '*', features: '5||0' }],
      })
      expect(await ask('organizer', 'PUT /tournaments/1/roles/new', { roles: ['reader'] })).toMatchObject({
        roles: ['reader'],
      })
    })

    test('gives nobody new the place of an account with nearly the same login, which Ianseo made', async () => {
      await accounts.create('René', { AclUsAuthAdmin: 1 }, [])
      // Some databases compare text without regard to case and accents, so rene can match René
      // there. Writing the new login must not replace the existing row, which would cost René the
      // administrator flag.
      await ask('organizer', 'PUT /tournaments/1/roles/rene', { roles: ['reader'] })
      expect(await accounts.isAuthAdmin('René')).toBe(true)
    })

    test('of every competition gives no role on all of them', async () => {
      // The store takes competition 0 to mean all of them. An organiser of every competition must
      // not reach that through the path, so reader keeps the one scope held before.
      await ask('everywhere', 'PUT /tournaments/0/roles/reader', { roles: ['organizer'] })
      expect(await scopesOf('reader')).toEqual(['TEST1'])
    })

    test('sees who works on the competition, and from which devices', async () => {
      // Level by pattern; the position gives the login, from club0 for * to club5 for TEST1. The
      // two counted are club1 and club2: TEST% and test1 both cover TEST1 with a level above 0,
      // whatever the case. The pattern test11 must not match merely because it begins the same
      // way.
      const byHand = { '*': 2, 'TEST%': 1, test1: 2, TEST2: 2, test11: 2, TEST1: 0 }
      for (const [index, [pattern, level]] of Object.entries(byHand).entries()) {
        await accounts.create(`club${index}`, {}, [{ pattern, featureRules: readFeatureRules(`5||${level}`) }])
      }
      await accounts.setUserEnabled('club0', false)
      const { items, others } = await ask('organizer', 'GET /tournaments/1/team')
      // Two by name: the others have roles, rights elsewhere, none at all, or no way in any more.
      expect(others).toBe(2)
      // Keeps only the number of devices, since their ids and times differ from run to run.
      const people = items.map(({ user, roles, devices }: { user: string; roles: string[]; devices: object[] }) => [
        user,
        roles.join(),
        devices.length,
      ])
      expect(people).toEqual([
        ['desk', 'greffe', 1],
        ['everywhere', 'organizer', 0],
        ['organizer', 'organizer', 0],
        ['reader', 'reader', 0],
        ['referee', 'referee', 0],
        ['scorer', 'scoring', 0],
        ['unpaired', 'organizer', 0],
      ])
    })
  })

  test('an organiser unpairs the phones of those who work on his competitions alone', async () => {
    const tokens = createAppTokensStore(db)
    // Gives the id of the new token, which is what the path for unpairing takes.
    const pair = async (user: string) => (await tokens.issue(user, '')).id
    const unpair = async (id: string) => {
      const answer = await ask('organizer', `DELETE /tournaments/1/team/devices/${id}`)
      return answer.code ?? answer.ok
    }
    const [scorer, reader, everywhere, elsewhere] = await Promise.all(
      ['scorer', 'reader', 'everywhere', 'elsewhere'].map(pair),
    )
    // With a role on competition 2 as well, reader no longer works for this organiser alone, so
    // the phone is out of the organiser's reach although the role on competition 1 remains.
    await roles.set({ user: 'reader', tournamentId: 2, roles: ['reader'], by: 'elsewhere' })
    const { items } = await ask('organizer', 'GET /tournaments/1/team')
    const mayUnpair = items.filter((member: TeamMember) => member.mayUnpair).map(({ user }: TeamMember) => user)
    expect(mayUnpair).toEqual(['desk', 'organizer', 'referee', 'scorer', 'unpaired'])
    // The calls run one after the other, in this order. Only scorer has no role beyond the
    // organiser's competitions; reader and everywhere do, so they need the owner, and the device
    // of elsewhere is not found on this team.
    expect([await unpair(scorer!), await unpair(reader!), await unpair(everywhere!), await unpair(elsewhere!)]).toEqual(
      [true, 'OWNER_REQUIRED', 'OWNER_REQUIRED', 'DEVICE_NOT_FOUND'],
    )
    // Of the four phones paired above only scorer's is gone. The one of desk was there before the
    // test.
    expect((await tokens.listTokens()).map(({ user }) => user).sort()).toEqual([
      'desk',
      'elsewhere',
      'everywhere',
      'reader',
    ])
    // The owner may do what the organiser was refused for the same device.
    expect(await ask('owner', `DELETE /tournaments/1/team/devices/${everywhere}`)).toEqual({ ok: true })
  })

  test('while sign-in is off, nobody but an administrator gives rights that outlast it', async () => {
    await createSignInSettingsStore(db).turn('enabled', false)
    // One body serves all the requests below: some read roles, the migration reads items.
    const body = { roles: ['organizer'], items: [{ user: 'reader', tournamentId: 0, roles: ['organizer'] }] }
    for (const request of [
      'PUT /roles/install/reader',
      'PUT /roles/settings',
      'DELETE /roles/settings',
      'POST /roles/migration',
      'PUT /tournaments/1/roles/reader',
      'DELETE /tournaments/1/roles/desk',
      'POST /tournaments/1/invitations',
    ]) {
      // The request is repeated on both sides so that a failure names it.
      expect([request, await ask('stranger', request, body)]).toMatchObject([request, { code: 'FORBIDDEN' }])
    }
    expect(await ask('owner', 'PUT /roles/install/reader', body)).toMatchObject({ tournamentId: 0 })
    // Once no account is an administrator, nobody could pass the check any more. The same kind of
    // request from a stranger then goes through, so an installation without administrators can
    // still be set up.
    await db.execute('UPDATE AclUsers SET AclUsAuthAdmin = 0')
    expect(await ask('stranger', 'PUT /roles/install/desk', body)).toMatchObject({ tournamentId: 0 })
  })

  describe('the owner', () => {
    const byHand = (pattern: string, features: string) => ({ pattern, featureRules: readFeatureRules(features) })

    test('changes what a role grants, for all who have it', async () => {
      const { roles: lines } = await ask('owner', 'GET /roles/settings')
      const { modules } = lines.reader
      expect([modules['marwen.results'], lines.reader.custom]).toEqual([1, false])

      // The levels -1 and 5 lie outside the range and come back as 0 and 2, and the action
      // users.manage is dropped. The same entry is sent for owner too.
      const reader = { modules: { ...modules, 'marwen.results': -1, 'marwen.field': 5 }, actions: ['users.manage'] }
      const saved = await ask('owner', 'PUT /roles/settings', { roles: { ...lines, reader, owner: reader } })
      expect(saved.roles.reader).toMatchObject({
        modules: { 'marwen.results': 0, 'marwen.field': 2 },
        actions: [],
        custom: true,
        defaults: { modules },
      })
      expect(saved.roles.scoring.custom).toBe(false)
      // Level 0 leaves no rule behind, hence the empty list and not [0]. Saving the grid has
      // rewritten the rules of reader without any change to that person's roles.
      expect([await levelOf('reader', 'marwen.results'), await levelOf('reader', 'marwen.field')]).toEqual([[], [2]])

      await ask('owner', 'PUT /roles/settings', { roles: lines })
      expect(await levelOf('reader', 'marwen.results')).toEqual([1])
      // Saving the levels as first read leaves no difference from the defaults, so no change
      // remains stored.
      expect(await roles.gridChanges()).toEqual({})
    })

    test('keeps what a colleague has changed in the grid meanwhile, and is asked where both changed the same', async () => {
      const { roles: was } = await ask('owner', 'GET /roles/settings')
      const save = (levels: object, actions: string[]) => {
        // Builds on the grid as first read, not on the last answer, so each save plays somebody
        // whose page is out of date.
        const reader = { ...was.reader, modules: { ...was.reader.modules, ...levels }, actions }
        return ask('owner', 'PUT /roles/settings', { roles: { ...was, reader }, was: { roles: was } })
      }
      await save({ 'marwen.results': 0, 'marwen.field': 2 }, ['greffe.checkin'])
      // Results was 1 when read, is 0 in the store and is wanted at 2: both sides changed it, so
      // the owner is asked.
      expect(await save({ 'marwen.results': 2, 'marwen.live': 0 }, [])).toMatchObject({
        code: 'CHANGED_MEANWHILE',
        stored: { roles: { reader: { modules: { 'marwen.results': 0 } } } },
      })
      // Results is sent as 1, the same as in was, so it counts as untouched and the stored 0
      // stays. Only live changes, and the new action joins the one saved before.
      const { roles: now } = await save({ 'marwen.live': 0 }, ['greffe.payment'])
      expect(now.reader).toMatchObject({
        modules: { ...was.reader.modules, 'marwen.results': 0, 'marwen.field': 2, 'marwen.live': 0 },
        actions: ['greffe.checkin', 'greffe.payment'],
      })
    })

    test('turns rules written by hand into roles', async () => {
      await accounts.create('HAND', {}, [
        byHand('test1', '14|marwen.results|2#14|marwen|1#1||1#3||1#5||1#11||1'),
        byHand('TEST%', '14|marwen|2'),
      ])
      const { items } = await ask('owner', 'GET /roles/migration')
      // TEST% can cover several competitions, so it gets no id and is left to be settled by hand.
      // The pattern test1 finds competition 1 in spite of its case and gets a proposal.
      expect(items).toMatchObject([
        {
          user: 'HAND',
          scopes: [
            { pattern: 'TEST%', tournamentId: null, status: 'manual' },
            { pattern: 'test1', tournamentId: 1, status: 'proposed', proposedRoles: ['reader'] },
          ],
        },
      ])
      expect(await ask('organizer', 'PUT /tournaments/1/roles/HAND', { roles: ['reader'] })).toMatchObject({
        code: 'UNMANAGED_ACCOUNT',
      })

      const applied = await ask('owner', 'POST /roles/migration', {
        items: [
          { user: 'HAND', tournamentId: null, roles: ['organizer'] },
          { user: 'HAND', tournamentId: 99, roles: ['organizer'] },
          { user: 'HAND', tournamentId: 1, roles: ['reader'] },
          { user: 'NOBODY', tournamentId: 1, roles: ['reader'] },
        ],
      })
      // The answers keep the order of the items. A scope without a competition and the unknown id
      // 99 are invalid, and neither they nor the unknown login keep the valid item from being
      // applied.
      expect(applied.items.map(({ status }: { status: string }) => status)).toEqual([
        'invalid',
        'invalid',
        'applied',
        'not_found',
      ])
      // The role's rules have replaced both patterns written by hand, TEST% included.
      expect(await scopesOf('HAND')).toEqual(['TEST1'])
    })
  })

  test('judges become referees for as long as they are on the list', async () => {
    const official = (TiCode: string, TiType: number) => rowOf(TournamentInvolved, { TiTournament: 1, TiCode, TiType })
    const rolesOf = async (login: string) =>
      (await roles.assignmentsFor(login)).map(({ roles: given, chief }) => [given.join(), chief])
    await db.transaction(
      insertRows('TournamentInvolved', [
        { ...official('123456a ', 5), TiId: 1 },
        { ...official('REFEREE', 1), TiId: 2 },
        { ...official('desk', 1), TiId: 3 },
        { ...official('owner', 1), TiId: 4 },
        { ...official('654321B', 9), TiId: 5 },
      ]),
    )
    // Names only those whose roles changed. The code '123456a ' is trimmed and put in upper case;
    // REFEREE has the role already, owner is not managed by roles, and the entry of type 9 makes
    // nobody a referee.
    expect(await syncOfficials(db, 1)).toEqual(['123456A', 'desk'])
    // A second run over the same list must find nothing to do.
    expect(await syncOfficials(db, 1)).toEqual([])
    expect([await rolesOf('123456A'), await rolesOf('desk')]).toEqual([
      [['referee', true]],
      [['greffe,referee', false]],
    ])

    await db.execute('DELETE FROM TournamentInvolved')
    // Only 123456A loses the role, having got it from the list alone; desk had a role before and
    // is not reported.
    expect(await syncOfficials(db, 1)).toEqual(['123456A'])
    expect(await rolesOf('123456A')).toEqual([])
  })

  describe('the next competition with a code', () => {
    // Has a new id but the code of the first competition. Access rules are bound to codes, so any
    // rule left on TEST1 would open this one to the wrong people.
    const createAnother = () =>
      db.transaction(insertRows('Tournament', [rowOf(Tournament, { ToId: 3, ToCode: 'TEST1' })]))
    beforeEach(() => accounts.create('HAND', {}, [{ pattern: 'test1', featureRules: readFeatureRules('14|marwen|2') }]))

    test('inherits no rights when the code changed', async () => {
      await ask('organizer', 'PATCH /tournaments/1', { ToCode: 'OTHER' })
      await createAnother()
      // Both kinds of rules move along with the code: those that follow from roles and the one
      // written by hand in lower case.
      expect([await scopesOf('organizer'), await scopesOf('HAND')]).toEqual([['OTHER'], ['OTHER']])
      expect(await ask('organizer', 'GET /tournaments/1')).toMatchObject({ ToCode: 'OTHER' })
      expect(await ask('organizer', 'GET /tournaments/3')).toMatchObject({ code: 'APP_FORBIDDEN' })
    })

    test('inherits none that are given while the code changes', async () => {
      let giving: Promise<unknown> | undefined
      await changeWithRights(db, 1, async (own) => {
        // Started but not awaited here: set waits for the accounts lock, so waiting for it inside
        // this callback would never end. The race shows that it is still pending after 100 ms.
        giving = roles.set({ user: 'reader', tournamentId: 1, roles: ['scoring'], by: 'owner' })
        const first = await Promise.race([giving.then(() => 'the roles'), pause(100, 'the code')])
        expect(first).toBe('the code')
        await own.execute("UPDATE Tournament SET ToCode = 'OTHER' WHERE ToId = 1")
      })
      // By now the code is OTHER, and set reads it again when it writes the rules, so they name
      // the new code.
      await giving
      expect(await scopesOf('reader')).toEqual(['OTHER'])
    })

    test('inherits none when the first was deleted', async () => {
      await ask('organizer', 'DELETE /tournaments/1')
      await createAnother()
      expect([await scopesOf('organizer'), await scopesOf('HAND')]).toEqual([[], []])
      expect(await ask('organizer', 'GET /tournaments/3')).toMatchObject({ code: 'APP_FORBIDDEN' })
    })
  })
})
