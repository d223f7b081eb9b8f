import { folded } from '../../db/folded'
import { IDS_MODULE } from '../../db/ids'
import { FORMER_CODES_MODULE } from '../tournaments/former-codes'

/** A module's name with how those of its parameters begin that are meant. */
type Rule = readonly [module: string, beginning: string]

/** Tells of a module's parameters whether they are among those that the rules mean. */
function amongThose(rules: readonly Rule[]) {
  const known = rules.map((rule) => rule.map(folded) as [string, string])
  return (module: string) => {
    const name = folded(module)
    const beginnings = known.filter(([meant]) => meant === name).map(([, beginning]) => beginning)
    return (parameter: string) => beginnings.some((beginning) => folded(parameter).startsWith(beginning))
  }
}

const CREDENTIALS: readonly Rule[] = [
  ['Mailing', 'SmtpServer'],
  ['SendToIanseo', 'Credentials'],
]

const credentialsOf = amongThose(CREDENTIALS)

/** With them, others could write in the organiser's name. They go nowhere. */
export const isCredential = (module: string, parameter: string) => credentialsOf(module)(parameter)

/** Of a module, those parameters that hold credentials, rights or money and have routes of their own. */
export const protectedOf = amongThose([
  ...CREDENTIALS,
  ['Marwen', 'auth.'],
  ['MarwenIanseoAuth', ''],
  [IDS_MODULE, ''],
  [FORMER_CODES_MODULE, ''],
  ['MarwenRoles', ''],
  ['MarwenDevices', ''],
  ['MarwenGreffe', ''],
  ['ISK-NG', ''],
])

/** Parameters with accounts, rights or credentials, which nobody takes from somebody else's file. */
export function isForeign(module: string, parameter: string) {
  // MariaDB would cut a longer name, and take others for the same.
  const isPlain = /^[ -~]{1,50}$/.test(module)
  const isOfTheCompetition = ['MarwenGreffe', 'ISK-NG'].includes(module)
  return !isPlain || (protectedOf(module)(parameter) && !isOfTheCompetition)
}
