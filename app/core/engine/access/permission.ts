import { levelOf, type Operation, type Right } from '../operations/declare'
import { namesCompetitions } from '../operations/subjects'
import { ACL_READ_ONLY, ACL_READ_WRITE, type AccessLevel } from './access-rules'
import { ANY_AREA, isArea } from './areas'
import { isActionAllowed, moduleLevel } from './roles'
import type { SignIn } from './sign-in-state'

type Who = Pick<SignIn, 'authenticated' | 'user' | 'rules' | 'roles' | 'access'>

/** The level that an operation takes in its area; none where somebody's roles do not permit it. */
function levelTaken({ roles, access }: Who, operation: Operation): AccessLevel | undefined {
  const { action, needs } = operation
  const asked = needs ?? action
  if (asked && isActionAllowed(access, asked)) return ACL_READ_ONLY
  if (!needs) return levelOf(operation)
  return roles.length ? undefined : ACL_READ_WRITE
}

/** Whether somebody may ask for an operation, on the competition of that code where it concerns one. */
export function isPermitted(who: Who, operation: Operation, code?: string): boolean {
  const { authenticated, user, rules, access } = who
  const { right } = operation
  if (access.all || user?.authAdmin || right === 'anybody' || right === 'everybody') return true
  if (!isArea(right)) return right === 'signedIn' && authenticated
  const level = levelTaken(who, operation)
  if (level === undefined) return false
  // What concerns the installation is read with a right to any competition, and changed with one to all.
  const scope = namesCompetitions(operation) ? code : level === ACL_READ_ONLY ? undefined : ''
  return moduleLevel(rules, operation.everyScreen ? ANY_AREA : right, scope) >= level
}

const changing = (right: Right): Operation => ({ method: 'POST', path: '', summary: '', right })

/** Whether somebody may change what all competitions share: the look, the preferences and the modules. */
export const mayChangeInstallation = (who: Who) => isPermitted(who, changing('marwen.settings'))

/** Whether the server itself is somebody's: its database, and how people sign in. */
export const ownsInstallation = (who: Who) => isPermitted(who, changing('server'))
