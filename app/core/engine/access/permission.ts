import { levelOf, type Operation } from '../operations/declare'
import { namesCompetitions } from '../operations/subjects'
import { ACL_READ_ONLY } from './access-rules'
import { isArea } from './areas'
import { isActionAllowed, moduleLevel } from './roles'
import type { SignIn } from './sign-in-state'

type Who = Pick<SignIn, 'authenticated' | 'user' | 'rules' | 'access'>

/** Whether somebody may ask for an operation, on the competition of that code where it concerns one. */
export function isPermitted({ authenticated, user, rules, access }: Who, operation: Operation, code?: string): boolean {
  const { right, action } = operation
  if (access.all || user?.authAdmin || right === 'anybody' || right === 'everybody') return true
  if (!isArea(right)) return right === 'signedIn' && authenticated
  const level = action && isActionAllowed(access, action) ? ACL_READ_ONLY : levelOf(operation)
  // What concerns the installation is read with a right to any competition, and changed with one to all.
  const scope = namesCompetitions(operation) ? code : level === ACL_READ_ONLY ? undefined : ''
  return moduleLevel(rules, right, scope) >= level
}
