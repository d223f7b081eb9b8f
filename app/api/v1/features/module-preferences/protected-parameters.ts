/** MariaDB compares names without case and without the blanks around them. */
const folded = (name: string) => name.trim().toLowerCase()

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
].map(([module = '', beginning = '']) => ({ module: folded(module), beginning: folded(beginning) }))

export const isProtected = (module: string, parameter = '') =>
  PROTECTED.some((rule) => rule.module === folded(module) && folded(parameter).startsWith(rule.beginning))
