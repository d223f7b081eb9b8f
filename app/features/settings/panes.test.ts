import { expect, test } from 'vitest'
import type { Runtime } from '../../core/config'
import { isPermitted } from '../../core/engine/access/permission'
import { accessOfPerson, allAccess, rulesOfPerson, shippedMatrix, visitorAccess } from '../../core/engine/access/roles'
import type { RoleAssignment, SignIn } from '../../core/engine/access/sign-in-state'
import type { AuthService } from '../../core/services/auth.service'
import { createFeatureAccessService } from '../../core/services/feature-access.service'
import { offeredPanes, paneAt } from './panes'

type Who = Pick<SignIn, 'authenticated' | 'user' | 'rules' | 'roles' | 'access'> & Partial<SignIn>

const accessFor = (who: Who) =>
  createFeatureAccessService({
    // `who` is spread last, so a case can override the defaults, as the one with `setupRequired:
    // true` does.
    getState: () => ({ loaded: true, setupRequired: false, ...who }),
    canAccessFeature: (feature: string) => who.access.all || who.access.features[feature] === true,
    canAsk: (operation, code) => isPermitted(who, operation, code),
  } as AuthService)

/** An organiser of one competition, or of all (0). */
function organizerOf(tournamentId: number): Who {
  const roles: RoleAssignment[] = [{ tournamentId, roles: ['organizer'], chief: false }]
  // The map gives competition 5 its code, from which the rules for an organiser of that one
  // competition are made.
  const rules = rulesOfPerson(shippedMatrix, roles, new Map([[5, 'CUP']])).map((rule) => ({ ...rule, features: '' }))
  return { authenticated: true, user: null, rules, roles, access: accessOfPerson(shippedMatrix, rules, roles) }
}
const account = { user: 'anna', name: 'Anna', enabled: true, authAdmin: true }
const owner: Who = { authenticated: true, user: account, rules: [], roles: [], access: allAccess(shippedMatrix) }
/**
 * Has no account, and its `features` are empty: every feature is granted through `all` alone.
 */
const computer: Who = { ...owner, user: null, access: { all: true, features: {}, actions: {} } }

const SHARED = ['appearance', 'preferences', 'data', 'backup', 'modules', 'about']

test.each<[string, Who, Runtime, string[], boolean]>([
  ['the owner', owner, 'web', [...SHARED, 'database', 'ianseoAuth'], true],
  ['an organiser of all competitions', organizerOf(0), 'web', SHARED, true],
  ['an organiser of one', organizerOf(5), 'web', ['appearance', 'backup', 'about'], false],
  ['who works at a computer of his own', computer, 'desktop', [...SHARED, 'ianseoAuth'], true],
])('%s is offered what he can use', (_name, who, runtime, ids, mayChange) => {
  const access = accessFor(who)
  const offered = offeredPanes(runtime, access).map(({ id }) => id)
  // Panes that this test does not name are left out first. The desktop, for example, also offers
  // `remote`, which would otherwise break the comparison. Both sides are sorted, so the order on
  // the screen is not checked here.
  expect(offered.filter((id) => [...SHARED, 'database', 'ianseoAuth'].includes(id)).sort()).toEqual(ids.sort())
  expect(access.canChangeInstallation()).toBe(mayChange)
})

test('before there is an owner, whoever comes first answers the first questions', () => {
  const visitor = { authenticated: false, user: null, rules: [], roles: [], access: visitorAccess(shippedMatrix, true) }
  // Both checks use the same visitor, so `setupRequired` alone makes the difference.
  expect(accessFor({ ...visitor, setupRequired: true }).canChangeInstallation()).toBe(true)
  expect(accessFor(visitor).canChangeInstallation()).toBe(false)
})

test.each([
  ['', 'appearance'],
  ['#/settings?section=about&x=1', 'about'],
  ['#/settings?section=database', 'appearance'],
  ['#/settings?section=nothing', 'appearance'],
  ['#/settings?section=', 'appearance'],
])('the address %j opens %s', (address, id) => {
  // `database` exists but belongs to the web edition, so on the desktop it falls back to
  // Appearance just like an unknown name. An address without a question mark has no section at all
  // and ends there too.
  expect(paneAt(address, offeredPanes('desktop', accessFor(computer))).id).toBe(id)
})
