import { folded } from '../../db/folded'
import { IDS_MODULE } from '../../db/ids'

/** A module's name with how those of its parameters begin that are meant. */
type Rule = readonly [module: string, beginning: string]

/** Tells whether a parameter is among those that the rules mean. */
function amongThose(rules: readonly Rule[]) {
  const known = rules.map((rule) => rule.map(folded) as [string, string])
  return (module: string, parameter: string) => {
    const [name, text] = [folded(module), folded(parameter)]
    return known.some(([meant, beginning]) => meant === name && text.startsWith(beginning))
  }
}

const CREDENTIALS: readonly Rule[] = [
  ['Mailing', 'SmtpServer'],
  ['SendToIanseo', 'Credentials'],
]

/** With them, others could write in the organiser's name. They go nowhere. */
export const isCredential = amongThose(CREDENTIALS)

const isAmongProtected = amongThose([
  ...CREDENTIALS,
  ['Marwen', 'auth.'],
  ['MarwenIanseoAuth', ''],
  [IDS_MODULE, ''],
  ['MarwenRoles', ''],
  ['MarwenDevices', ''],
  ['MarwenGreffe', ''],
  ['ISK-NG', ''],
])

/** Parameters that hold credentials, rights or money and have routes of their own. */
export const isProtected = (module: string, parameter = '') => isAmongProtected(module, parameter)

/** Parameters with accounts, rights or credentials, which nobody takes from somebody else's file. */
export function isForeign(module: string, parameter: string) {
  // MariaDB would cut a longer name, and take others for the same.
  const isPlain = /^[ -~]{1,50}$/.test(module)
  const isOfTheCompetition = ['MarwenGreffe', 'ISK-NG'].includes(module)
  return !isPlain || (isProtected(module, parameter) && !isOfTheCompetition)
}
