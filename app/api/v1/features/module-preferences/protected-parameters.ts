import { folded } from '../../../../core/db/folded'
import { IDS_MODULE } from '../../../../core/db/ids'

/**
 * Module parameters that hold credentials, rights or money and have routes of their own: a module's name with how its
 * protected parameters begin.
 */
const PROTECTED = [
  ['Mailing', 'SmtpServer'],
  ['SendToIanseo', 'Credentials'],
  ['Marwen', 'auth.'],
  ['MarwenIanseoAuth', ''],
  [IDS_MODULE, ''],
  ['MarwenRoles', ''],
  ['MarwenDevices', ''],
  ['MarwenGreffe', ''],
  ['ISK-NG', ''],
].map(([module = '', beginning = '']) => ({ module: folded(module), beginning: folded(beginning) }))

export function isProtected(module: string, parameter = '') {
  const name = folded(module)
  return PROTECTED.some((rule) => rule.module === name && folded(parameter).startsWith(rule.beginning))
}
