/*
 * Declares the web's requests for copies and recovery kits: path, required right and accepted
 * fields. Nothing is carried out here. Requests that name a competition ask for the settings
 * right, while those that address a copy by `backupId` ask only for a signed-in user, because the
 * competition is not yet known.
 */
import { del, get, post } from '../engine/operations/declare'
import { text, whole } from '../engine/operations/fields'

const right = 'marwen.settings'

/**
 * Shared by copies and kits. The defaults repeat the codes for a manual copy and for all
 * competitions from the backup constants, so they must change together.
 */
const COPIED = {
  reason: text({ default: 'manual' }),
  tournamentCode: text({ default: 'global' }),
  tournamentId: whole({ default: 0, description: '0 stands for all competitions' }),
}
/**
 * Has no default, unlike the code above.
 */
const LISTED = { tournamentCode: text({ description: 'Lists those of one competition alone' }) }

/** Copies and recovery kits on the web, each of which takes the right to the settings of its competition. */
export const backupOperations = {
  create: post('/backups', { summary: 'Make a copy of a competition, or of all', right, takes: COPIED }),
  list: get('/backups', { summary: 'List the copies, the latest first', right, takes: LISTED }),

  // Only the copy itself tells whose it is.
  restore: post('/backups/:backupId/restore', { summary: 'Put a copy back', right: 'signedIn' }),
  delete: del('/backups/:backupId', { summary: 'Delete a copy', right: 'signedIn' }),
  validate: post('/backups/:backupId/validate', { summary: 'Examine the files of a copy', right: 'signedIn' }),

  createRecoveryKit: post('/recovery-kits', {
    summary: 'Make a recovery kit',
    description: 'With `download` in the address, the answer is the kit itself.',
    right,
    takes: COPIED,
  }),
  listRecoveryKits: get('/recovery-kits', {
    summary: 'List the recovery kits, the latest first',
    description: 'With `download` in the address, the answer is the kit that `kit` names.',
    right,
    takes: { ...LISTED, kit: text(), download: text() },
  }),
}
