/**
 * Module parameters that hold credentials, rights or money and have routes of their own: a module's name with how its
 * protected parameters begin.
 */
const PROTECTED = [
  ['Mailing', 'SmtpServer'],
  ['SendToIanseo', 'Credentials'],
  ['Marwen', 'auth.'],
  ['MarwenIanseoAuth', ''],
  ['MarwenRoles', ''],
  ['MarwenDevices', ''],
  ['MarwenGreffe', ''],
  ['ISK-NG', ''],
] as const

/** MariaDB compares names without case and without the blanks around them. */
const folded = (name: string) => name.trim().toLowerCase()

export const isProtected = (module: string, parameter = '') =>
  PROTECTED.some(
    ([owner, beginning]) => folded(module) === folded(owner) && folded(parameter).startsWith(folded(beginning)),
  )
