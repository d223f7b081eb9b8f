import { codedError } from '../../errors'

/** A mark that outlives the page, but not the window. */
const KEY = 'mw.recovery'

/** The file opens, but a part of it cannot be read. */
export const databaseDamaged = () => codedError('DATABASE_DAMAGED', 'errors.DATABASE_DAMAGED')

/** Starts the page anew, with the recovery screen in place of the application. */
export function startRecovery() {
  sessionStorage.setItem(KEY, '1')
  location.reload()
}

/** Fails where that was asked for; the start after this one is a normal one again. */
export function passUnlessAsked() {
  if (!sessionStorage.getItem(KEY)) return
  sessionStorage.removeItem(KEY)
  throw databaseDamaged()
}
