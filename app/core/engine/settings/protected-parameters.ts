import { folded } from '../../db/folded'
import { IDS_MODULE } from '../../db/ids'

/** A module's name with how those of its parameters begin that are meant. */
type Rules = readonly (readonly [module: string, beginning: string])[]

const isAmong = (rules: Rules, module: string, parameter: string) =>
  rules.some(([name, beginning]) => folded(name) === folded(module) && folded(parameter).startsWith(folded(beginning)))

const CREDENTIALS: Rules = [
  ['Mailing', 'SmtpServer'],
  ['SendToIanseo', 'Credentials'],
]

/** With them, others could write in the organiser's name. They go nowhere. */
export const isCredential = (module: string, parameter: string) => isAmong(CREDENTIALS, module, parameter)

/** Parameters that hold credentials, rights or money and have routes of their own. */
const PROTECTED: Rules = [
  ...CREDENTIALS,
  ['Marwen', 'auth.'],
  ['MarwenIanseoAuth', ''],
  [IDS_MODULE, ''],
  ['MarwenRoles', ''],
  ['MarwenDevices', ''],
  ['MarwenGreffe', ''],
  ['ISK-NG', ''],
]

export const isProtected = (module: string, parameter = '') => isAmong(PROTECTED, module, parameter)

/** Parameters with accounts, rights or credentials, which nobody takes from somebody else's file. */
export function isForeign(module: string, parameter: string) {
  // MariaDB would cut a longer name, and take others for the same.
  const isPlain = /^[ -~]{1,50}$/.test(module)
  const isOfTheCompetition = ['MarwenGreffe', 'ISK-NG'].includes(module)
  return !isPlain || (isProtected(module, parameter) && !isOfTheCompetition)
}
